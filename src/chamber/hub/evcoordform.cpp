/*
 * Starts controllers from a single-shot timer. Each call of AddInstance passes over the numbers
 * whose lock is held, starts the next one and sets the timer again; when the numbers are used up
 * it shows the last start error, if any, and calls startedAll.
 */
#include "chamber/hub/evcoordform.h"

#include "chamber/share/chambershare.h"
#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"

namespace chamber {
namespace {

constexpr std::chrono::milliseconds betweenStarts(3500);
constexpr QSize windowSize(527, 242);

} // namespace

TEVCoordForm::TEVCoordForm(QString tester, int controllerCount)
    : m_tester(std::move(tester)), m_controllerCount(controllerCount)
{
    setObjectName("EVCoordForm");
    setWindowTitle("EV Hub");
    resize(windowSize);
    m_next.setSingleShot(true);
    m_next.callOnTimeout(this, &TEVCoordForm::AddInstance);
    // Fires once the event loop runs, which leaves the creator time to set startedAll.
    m_next.start(0);
}

void TEVCoordForm::AddInstance()
{
    while (EVInstCount < m_controllerCount) {
        ++EVInstCount;
        if (platform::InstanceLock::isHeld(controllerLock(EVInstCount)))
            continue;
        const auto started =
            platform::startMinimised("TvkEVcontroller.exe", {QString::number(EVInstCount), m_tester});
        // A failed start doesn't keep the later numbers from being tried.
        if (!started)
            m_problem = started.error();
        return m_next.start(betweenStarts);
    }
    if (!m_problem.isEmpty())
        platform::ask({.text = m_problem, .severity = platform::Severity::Error});
    startedAll();
}

} // namespace chamber
