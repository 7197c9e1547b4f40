#pragma once

#include <QStringList>

// The parts of a command line for ffmpeg, which grow together.
struct FfmpegArguments {
    QStringList inputs = {};
    QStringList maps = {};
    QStringList options = {};
    int input_count = 0;

    // Gives the input's number.
    QString add_input(const QStringList &input)
    {
        inputs += input;
        return QString::number(input_count++);
    }
    void map(const QString &streams) { maps << QStringLiteral("-map") << streams; }

    QStringList arguments(const QString &output) const
    {
        // The error output gets the status lines, and each message with its level.
        const QStringList common{QStringLiteral("-nostdin"), QStringLiteral("-y"),
                                 QStringLiteral("-hide_banner"), QStringLiteral("-loglevel"),
                                 QStringLiteral("level+info")};
        return common + inputs + maps + options << output;
    }
};
