#pragma once

#include <QWidget>

class MainWindow : public QWidget {
public:
    MainWindow();
};
