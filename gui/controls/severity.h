#pragma once

#include <QtGlobal>

// How grave it is what there is to say of something.
enum class Severity : quint8 { good, warning, error };
