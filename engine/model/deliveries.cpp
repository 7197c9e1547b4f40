/*
 * Edits the list of final files by exact path: adding moves a known path to the end, the others
 * change records in place.
 */
#include "engine/model/deliveries.h"

void Deliveries::add(const DeliveredFile &file)
{
    delivered.removeIf([&](const DeliveredFile &known) { return known.path == file.path; });
    delivered += file;
    are_outdated = false;
}

void Deliveries::rename(const QString &old_path, const QString &path)
{
    for (DeliveredFile &file : delivered)
        if (file.path == old_path)
            file.path = path;
}

void Deliveries::miss(const QString &path)
{
    // This can clear the mark but not set it again.
    for (DeliveredFile &file : delivered)
        file.is_there &= file.path != path;
}
