#pragma once

#include <QStringView>

// The character that HTML 4.01 names so (or "apos", or "vellip"); 0 for an unknown name.
char16_t html_entity(QStringView name);
