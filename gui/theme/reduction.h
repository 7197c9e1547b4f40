#pragma once

// With a scale below 1, Qt 6.4 places everything rightly, but its painter still spends a whole pixel on each
// unit. While this is on, windows with less than that are painted larger and then reduced.
void reduce_windows(bool on);
