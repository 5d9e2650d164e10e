// A web server on loopback, for tests of code that downloads.
#pragma once
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace Drovix {

/// Answers one connection after the other, each with the next of its texts.
class TestServer {
public:
    explicit TestServer(std::vector<std::string> p_answers) : m_answers(std::move(p_answers)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* plain = reinterpret_cast<sockaddr*>(&address);
        // The port was left at zero, so the system picks a free one, and getsockname reads it back
        // for Address.
        const bool isOpen = bind(m_socket, plain, size) == 0 && listen(m_socket, 8) == 0;
        if (!isOpen || getsockname(m_socket, plain, &size) != 0) throw std::runtime_error("no port for the test");
        Address = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
        m_thread = std::thread([this] { Serve(); });
    }
    ~TestServer() {
        // Shutting the socket down wakes a thread that waits in accept, which then fails and ends
        // Serve. Closing comes after the join, so the thread never uses a descriptor that has been
        // given up.
        shutdown(m_socket, SHUT_RDWR);
        if (m_thread.joinable()) m_thread.join();
        close(m_socket);
    }

    std::string Address;
    /// Waits until the last answer has been given, and returns the requests that came.
    const std::vector<std::string>& Requests() {
        // Can be called only once, since joining a second time throws. It blocks until each answer
        // has had its connection; the join also makes m_requests readable without a lock.
        m_thread.join();
        return m_requests;
    }

private:
    void Serve() {
        for (const std::string& answer : m_answers) {
            const int connection = accept(m_socket, nullptr, nullptr);
            if (connection < 0) return;
            char request[4096];
            const ssize_t size = recv(connection, request, sizeof request, 0);
            // A connection that closes without sending is recorded as an empty request, so
            // requests and answers keep the same positions.
            m_requests.emplace_back(request, size > 0 ? static_cast<size_t>(size) : 0);
            send(connection, answer.data(), answer.size(), MSG_NOSIGNAL);
            close(connection);
        }
    }

    const int m_socket = socket(AF_INET, SOCK_STREAM, 0);
    const std::vector<std::string> m_answers;
    std::vector<std::string> m_requests;
    std::thread m_thread;
};

// The length counts bytes: status "200 OK" with body "hi" gives "Content-Length: 2".
inline std::string Answer(const std::string& p_status, const std::string& p_body) {
    return "HTTP/1.1 " + p_status + "\r\nContent-Length: " + std::to_string(p_body.size()) + "\r\n\r\n" + p_body;
}

}
