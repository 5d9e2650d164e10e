/*
 * Sends one datagram to the Unix socket that NOTIFY_SOCKET names, and drops the news silently when
 * there is no usable name or sending fails.
 */
#include "engine/ServiceManager.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstddef>
#include <cstdlib>
#include <cstring>

namespace Drovix::Engine {

void TellServiceManager(const std::string& p_news) {
    const char* name = std::getenv("NOTIFY_SOCKET");
    sockaddr_un address{AF_UNIX, {}};
    if (!name || !*name || std::strlen(name) >= sizeof address.sun_path) return;
    std::strcpy(address.sun_path, name);
    if (*name == '@') address.sun_path[0] = 0;  // such a socket has no file
    const int socket = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (socket < 0) return;
    // Counts only the bytes of the name: in an abstract address, trailing zeros would belong to
    // the name.
    const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + std::strlen(name));
    sendto(socket, p_news.data(), p_news.size(), MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&address), size);
    close(socket);
}

}
