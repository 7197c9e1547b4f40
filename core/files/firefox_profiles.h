#pragma once

#include <QStringList>

// The folders of this user's Firefox profiles, wherever Firefox was installed from.
QStringList firefox_profiles();
