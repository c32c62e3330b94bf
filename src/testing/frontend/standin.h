#pragma once

#include "frontend/startup/engine/dll.h"

namespace test {

// Answers in place of an export while it lives:
//     const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { stopped << channel; });
template<typename Signature>
class StandIn
{
public:
    StandIn(frontend::dll::Export<Signature> &entry, std::type_identity_t<std::function<Signature>> answer)
        : m_entry(entry), m_answer(std::move(answer)), m_previous(std::exchange(entry.standIn, &m_answer))
    {}
    ~StandIn() { m_entry.standIn = m_previous; }
    Q_DISABLE_COPY_MOVE(StandIn)

private:
    frontend::dll::Export<Signature> &m_entry;
    std::function<Signature> m_answer;
    const std::function<Signature> *m_previous;
};

} // namespace test
