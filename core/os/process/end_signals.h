#pragma once

// From now on SIGTERM, SIGINT and SIGHUP leave the event loop, so that the program ends as it always does.
// The same signal once more ends it on the spot. One that was ignored at the start stays so, as with nohup.
void exit_on_end_signals();
