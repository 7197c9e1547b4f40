/*
 * Reads or replaces a whole file, where one that can't be opened reads as "(missing)" and so shows
 * up in a comparison.
 */
#pragma once

#include <QFile>

#include <gtest/gtest.h>

// Whole files, without the code under test.

inline QByteArray content(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : "(missing)";
}

// A failed assertion leaves only this function, and the calling test goes on.
inline void put(const QString &path, const QByteArray &content)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
    ASSERT_EQ(file.write(content), content.size());
}
