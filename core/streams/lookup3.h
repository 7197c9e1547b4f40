#pragma once

#include <QByteArrayView>

// Bob Jenkins' lookup3 hash of 2006. `initial` chains calls.
quint32 hashlittle(QByteArrayView key, quint32 initial = 0);
