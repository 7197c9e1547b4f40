#pragma once

#include <QList>
#include <QString>

// What a request tells the services of this machine, by the names of their fields: "PlatformID",
// "ComputerUID", "ComputerName", and the system's version from "os_major" to "os_platform".
QList<std::pair<QString, QString>> machine_facts();
