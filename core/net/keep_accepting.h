#pragma once

class QTcpServer;

// A server stops accepting for good when the process has run out of descriptors; this lets it try again.
void keep_accepting(QTcpServer &server);
