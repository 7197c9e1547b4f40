#pragma once

// With a scale below 1, Qt 6.4 places everything rightly, but its painter still spends a whole pixel on each
// unit, and that of Qt 6.8 loses thin lines. While this is on, such windows are painted larger and then reduced.
void reduce_windows(bool on);
