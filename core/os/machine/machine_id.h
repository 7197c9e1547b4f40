#pragma once

#include <QString>

// Tells this machine from others in requests to the services; 0 where the system has no identifier.
quint64 get_machine_id();

// The last character does not count.
quint64 machine_id_hash(QStringView text);
