#include "net/sharedsocket.h"

namespace net {

SharedSocket::Loan SharedSocket::borrow() const
{
    const std::lock_guard lock(m_mutex);
    return m_socket;
}

void SharedSocket::set(platform::Socket socket)
{
    close();
    const std::lock_guard lock(m_mutex);
    m_socket = std::make_shared<platform::Socket>(std::move(socket));
}

bool SharedSocket::close()
{
    return close(borrow());
}

bool SharedSocket::close(Loan loan)
{
    {
        const std::lock_guard lock(m_mutex);
        if (!loan || loan != m_socket)
            return false;
        m_socket.reset();
    }
    loan->shutDown(); // ends every wait, so the other loans come back at once
    while (loan.use_count() > 1)
        std::this_thread::sleep_for(std::chrono::microseconds(50));
    return true;
}

} // namespace net
