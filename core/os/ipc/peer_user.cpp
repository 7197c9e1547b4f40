#include "core/os/ipc/peer_user.h"

#include "core/files/descriptor.h"

#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <cstring>

namespace {

struct Question {
    nlmsghdr head;
    inet_diag_req_v2 connection;
};

struct Answer {
    nlmsghdr head;
    inet_diag_msg connection;
};

using GetName = int(int socket, sockaddr *name, socklen_t *length);

// Gives the family of the address, or 0.
__u8 read_end(GetName get_name, int socket, __be16 &port, __be32 (&address)[4])
{
    sockaddr_in6 name = {};
    socklen_t length = sizeof name;
    if (get_name(socket, reinterpret_cast<sockaddr *>(&name), &length) != 0)
        return 0;
    port = name.sin6_port; // at the same place in both
    if (name.sin6_family == AF_INET6)
        std::memcpy(address, &name.sin6_addr, sizeof name.sin6_addr);
    else
        std::memcpy(address, &reinterpret_cast<const sockaddr_in &>(name).sin_addr, sizeof(in_addr));
    return __u8(name.sin6_family);
}

bool is_open(int socket)
{
    tcp_info info = {};
    socklen_t length = sizeof info;
    return ::getsockopt(socket, IPPROTO_TCP, TCP_INFO, &info, &length) == 0 &&
           info.tcpi_state == TCP_ESTABLISHED;
}

} // namespace

// The question is for the connection as the other side sees it.
bool is_peer_another_user(int socket)
{
    Question question = {};
    question.head.nlmsg_len = sizeof question;
    question.head.nlmsg_type = SOCK_DIAG_BY_FAMILY;
    question.head.nlmsg_flags = NLM_F_REQUEST;
    inet_diag_sockid &ends = question.connection.id;
    question.connection.sdiag_family = read_end(::getpeername, socket, ends.idiag_sport, ends.idiag_src);
    read_end(::getsockname, socket, ends.idiag_dport, ends.idiag_dst);
    ends.idiag_cookie[0] = ends.idiag_cookie[1] = INET_DIAG_NOCOOKIE;
    question.connection.sdiag_protocol = IPPROTO_TCP;
    question.connection.idiag_states = ~0U;

    const Descriptor system(::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG));
    Answer answer = {};
    const bool is_told = ::send(system.get(), &question, sizeof question, 0) == sizeof question &&
                         ::recv(system.get(), &answer, sizeof answer, 0) == sizeof answer &&
                         answer.head.nlmsg_type == SOCK_DIAG_BY_FAMILY;
    if (!is_told) // nothing is known of an end that is gone, and on some systems of none
        return !is_open(socket);
    const bool is_held = answer.connection.idiag_inode != 0; // else it seems to be root's
    return !is_held || answer.connection.idiag_uid != ::getuid();
}
