#pragma once

// Logs what a report of a problem needs to know first: how the program was started, where it runs.
void log_startup_information();
