#pragma once

#include "platform/network/socket.h"

#include <memory>
#include <mutex>

namespace net {

// The place of a socket that one thread may close while others wait on it. Each call works on a loan, and
// the socket is closed only when all loans are back, so that no thread ever meets a reused descriptor.
// A loan is never kept across a handler.
class SharedSocket
{
public:
    using Loan = std::shared_ptr<platform::Socket>;

    Loan borrow() const; // null when closed
    bool isOpen() const { return borrow() != nullptr; }

    void set(platform::Socket socket);
    // The port is free on return. False when it was closed already.
    bool close();
    // The same, unless another socket has taken the place of the one that was borrowed.
    bool close(Loan loan);

private:
    mutable std::mutex m_mutex;
    Loan m_socket;
};

} // namespace net
