/*
 * Joins two reasons for needing a chamber, the procedure and the caller, and changes the choice
 * when the need begins or ends. The proposal is kept apart from the choice, so it can be set
 * before there is a need.
 */
#include "frontend/start/pages/chamberlist.h"

#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/offers.h"

namespace frontend::start {

ChamberList::ChamberList(const QString &name) : ChoiceList(name) {}

void ChamberList::LoadEVCombo()
{
    clear();
    for (const int number : freeChambers())
        addItem("Chamber " + signedText(number), number);
    m_byCaller = false;
    setNeeded(false);
    propose();
}

void ChamberList::setNeeded(bool byProcedure)
{
    m_byProcedure = byProcedure;
    follow();
}

void ChamberList::setNeededByCaller(bool needed)
{
    m_byCaller = needed;
    follow();
}

void ChamberList::follow()
{
    // While the need lasts, a choice that the operator has made is left alone.
    const bool wasNeeded = std::exchange(m_isNeeded, m_byProcedure || m_byCaller);
    if (!m_isNeeded)
        setCurrentIndex(-1);
    else if (!wasNeeded)
        setCurrentIndex(m_proposed);
    showState();
}

void ChamberList::propose(std::optional<int> number)
{
    const int onlyFree = count() == 1 ? 0 : -1;
    // A given number that isn't free proposes nothing, even if just one other chamber is free.
    m_proposed = number ? findData(*number) : onlyFree;
    if (m_isNeeded)
        setCurrentIndex(m_proposed);
}

void ChamberList::setKept(bool kept)
{
    m_kept = kept;
    showState();
}

void ChamberList::showState()
{
    const bool mustChoose = m_isNeeded && !m_kept;
    setPlaceholderText(mustChoose && count() == 0 ? "None is free" : "");
    setEnabled(mustChoose);
}

} // namespace frontend::start
