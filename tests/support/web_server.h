#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <vector>

/// The head of an answer that succeeds.
inline const std::string HttpOk = "HTTP/1.0 200 OK\r\n\r\n";

/// A web server on this machine that answers one request after the other as it was told, and keeps what was asked.
class WebServer {
 public:
  explicit WebServer(std::vector<std::string> answers) : socket(::socket(AF_INET, SOCK_STREAM, 0)) {
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof(address);
    EXPECT_EQ(bind(socket, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(socket, 8), 0);
    EXPECT_EQ(getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size), 0);
    thread = std::thread([this, answers = std::move(answers)] {
      for (const std::string& answer : answers) Answer(answer);
    });
  }
  ~WebServer() {
    shutdown(socket, SHUT_RDWR);  // answers that nobody asked for end
    thread.join();
    close(socket);
  }

  std::string GetAddress() const { return "127.0.0.1:" + std::to_string(ntohs(address.sin_port)); }
  /// Once all answers were fetched.
  std::vector<std::string> requests;

 private:
  /// Without a status the connection ends at once.
  void Answer(const std::string& answer) {
    const int connection = accept(socket, nullptr, nullptr);
    if (connection < 0) return;
    std::string request;
    char buffer[4096];
    while (!IsComplete(request)) {
      const ssize_t count = read(connection, buffer, sizeof(buffer));
      if (count <= 0) break;
      request.append(buffer, count);
    }
    requests.push_back(request);
    EXPECT_EQ(send(connection, answer.data(), answer.size(), MSG_NOSIGNAL), static_cast<ssize_t>(answer.size()));
    close(connection);
  }
  static bool IsComplete(const std::string& request) {
    const size_t end = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
    if (end == request.npos) return false;
    return length > end || request.size() >= end + 4 + std::stoul(request.substr(length + 16));
  }

  const int socket;
  sockaddr_in address{};
  std::thread thread;
};
