#pragma once

// Whether the program at the other end of a connection runs for another user of this machine. Where the
// system doesn't tell, it doesn't.
bool is_peer_another_user(int socket);
