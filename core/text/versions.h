#pragma once

#include <QString>

// Below 0 when a is older than b, above 0 when it is newer. The parts of a version are numbers or words, and
// private, alpha, beta, rc and release have their rank: "1.2-beta" < "1.2" = "1.2 rc" < "1.2-release".
int compare_versions(QStringView a, QStringView b);

// The rank of such a word, or of its beginning, as a number: "-3" for "beta". Any other part stays as it is.
QString version_word_value(const QString &part);
