#pragma once

#include <QStringList>

#include <functional>
#include <optional>

// Whom a program runs as through sudo, and how the question for the password is answered.
struct SudoLogin {
    QString username = {}; // the administrator, if empty
    QString password = {}; // tried once
    // Takes the place of that password, for as many attempts as sudo allows; the first is 1. With nothing it
    // gives up.
    std::function<std::optional<QString>(int attempt)> ask_root_password = {};
};

// One run's talk with sudo, which asks on its error output with a prompt that only we and it know.
class SudoDialogue {
public:
    explicit SudoDialogue(const SudoLogin &login);

    // A command that begins with "sudo" keeps its own options. Nothing where sudo is not installed.
    std::optional<QStringList> command(QStringList args) const;

    // Whether sudo now waits for a password. Its prompt is taken off the piece.
    bool take_prompt(QByteArray &piece) const;
    // What to type; nothing when it is time to give up.
    std::optional<QByteArray> next_answer();

private:
    SudoLogin login_;
    QByteArray prompt_;
    int attempts_ = 0;
};
