#pragma once

#include "nettools/nettest/protocol/link.h"
#include "nettools/nettest/windows/prompts.h"
#include "records/remote/message.h"

class QPushButton;

namespace nettest {

struct RequestButton {
    QString caption;
    records::remote::Request kind;
    std::function<Asked(records::remote::Request)> build;
    enum Needs { Nothing, AnyLink, Udp } needs = AnyLink;
    QString hint;
};

// Makes the buttons that send requests, named "Btn4_7" and so on, and enables them with the link.
class RequestButtons
{
public:
    explicit RequestButtons(Link &link) : m_link(link) {}

    QPushButton *button(const RequestButton &button);
    QWidget *grid(int columns, const std::vector<RequestButton> &buttons);
    void followLink();

private:
    Link &m_link;
    std::vector<std::pair<QPushButton *, RequestButton::Needs>> m_made;
};

} // namespace nettest
