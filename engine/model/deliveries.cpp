#include "engine/model/deliveries.h"

void Deliveries::add(const DeliveredFile &file)
{
    forget(file.path);
    delivered += file;
    are_outdated = false;
}

void Deliveries::forget(const QString &path)
{
    delivered.removeIf([&](const DeliveredFile &file) { return file.path == path; });
}

void Deliveries::rename(const QString &old_path, const QString &path)
{
    for (DeliveredFile &file : delivered)
        if (file.path == old_path)
            file.path = path;
}

void Deliveries::take_size(const QString &path, std::optional<qint64> size)
{
    for (DeliveredFile &file : delivered)
        if (file.path == path)
            file.size = size;
}
