#include "gui/main/main_window.h"

#include <QBoxLayout>
#include <QIcon>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

constexpr int edge = 18; // between the window's border and what it holds

QWidget *side_bar()
{
    auto *side = new QWidget;
    side->setProperty("role", u"side"_s);
    side->setAttribute(Qt::WA_StyledBackground);

    auto *logo = new QLabel;
    logo->setPixmap(QIcon(u":/icons/fetchora.svg"_s).pixmap(36, 36));

    auto *layout = new QVBoxLayout(side);
    layout->setContentsMargins(10, 12, 10, edge);
    layout->addWidget(logo);
    layout->addStretch();
    return side;
}

QLayout *title_line()
{
    auto *name = new QLabel(u"Fetchora"_s);
    name->setProperty("role", u"heading"_s);
    auto *version = new QLabel(QStringLiteral(FETCHORA_VERSION));
    version->setProperty("role", u"second"_s);

    auto *line = new QHBoxLayout;
    line->setSpacing(8);
    line->addWidget(name);
    line->addWidget(version);
    line->addStretch();
    return line;
}

} // namespace

MainWindow::MainWindow()
{
    setWindowTitle(u"Fetchora"_s);
    setProperty("role", u"window"_s);
    setAttribute(Qt::WA_StyledBackground);
    resize(1100, 550);

    auto *content = new QVBoxLayout;
    content->setContentsMargins(edge, edge, edge, edge);
    content->addLayout(title_line());
    content->addStretch();

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(side_bar());
    layout->addLayout(content, 1);
}
