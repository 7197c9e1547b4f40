#include "engine/model/deliveries.h"

Likeness likeness(const DeliveredFile &known, const FileMarks &found)
{
    const FileMarks &marks = known.marks;
    const bool was_seen = marks.modified != 0; // older versions noted no more than its length
    if (marks.created != 0 && marks.created == found.created)
        return Likeness::itself;
    if (found.size != (was_seen ? marks.size : known.length))
        return Likeness::none;
    return !was_seen || marks.modified == found.modified ? Likeness::copy : Likeness::size;
}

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

void Deliveries::see(const QString &path, const FileMarks &marks)
{
    for (DeliveredFile &file : delivered)
        if (file.path == path) {
            file.marks = marks;
            file.is_there = true;
        }
}
