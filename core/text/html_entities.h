#pragma once

#include <QStringView>

// The character that HTML 4.01 names so (or "apos", or "vellip"); 0 for an unknown name.
char16_t html_entity(QStringView name);

enum class EXHTMLStandard { XML_1, HTML_2_0, HTML_3_2, HTML_4_0, HTML_5_0, HTML_NONSTANDARD };

// The standard that brought the name.
EXHTMLStandard html_entity_standard(QStringView name);
