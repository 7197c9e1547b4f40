#pragma once

// Whether the program at the other end of a connection runs for another user of this machine, or may have:
// one that has hung up can't be asked for any more, nor would it hear an answer.
bool is_peer_another_user(int socket);
