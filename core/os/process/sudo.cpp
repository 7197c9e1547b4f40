#include "core/os/process/sudo.h"

#include <QStandardPaths>
#include <QUuid>

using namespace Qt::StringLiterals;

SudoDialogue::SudoDialogue(const SudoLogin &login) : login_(login), prompt_(QUuid::createUuid().toByteArray())
{
}

std::optional<QStringList> SudoDialogue::command(QStringList args) const
{
    QStringList command{QStandardPaths::findExecutable(u"sudo"_s)};
    if (command.first().isEmpty())
        return std::nullopt;
    if (!login_.username.isEmpty())
        command << u"-u"_s << login_.username;
    // Forget an earlier login, read the password from the input, and ask for it in these words.
    command << u"-k"_s << u"-S"_s << u"-p"_s << QString::fromLatin1(prompt_);
    if (args.value(0) == "sudo"_L1)
        args.removeFirst();
    else
        command << u"--"_s;
    return command + args;
}

// Only at the end: a program that lists processes prints the prompt too, and must not be told the password.
bool SudoDialogue::take_prompt(QByteArray &piece) const
{
    if (!piece.endsWith(prompt_))
        return false;
    piece.chop(prompt_.size());
    return true;
}

std::optional<QByteArray> SudoDialogue::next_answer()
{
    ++attempts_;
    std::optional<QString> password;
    if (login_.ask_root_password)
        password = login_.ask_root_password(attempts_);
    else if (attempts_ == 1)
        password = login_.password;
    // What follows a line end would be the program's input.
    if (!password || password->contains(u'\r') || password->contains(u'\n'))
        return std::nullopt;
    return password->toUtf8() + '\r';
}
