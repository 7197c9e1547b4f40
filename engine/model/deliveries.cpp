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

void Deliveries::miss(const QString &path)
{
    for (DeliveredFile &file : delivered)
        file.is_there &= file.path != path;
}

void Deliveries::see(const DeliveredFile &found)
{
    for (DeliveredFile &file : delivered)
        if (file.path == found.path) {
            file.marks = found.marks;
            file.sample = found.sample;
            file.is_there = true;
        }
}
