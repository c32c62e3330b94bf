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
    setNeeded(false);
    propose();
}

void ChamberList::setNeeded(bool needed)
{
    if (!needed)
        setCurrentIndex(-1);
    else if (!m_needed)
        setCurrentIndex(m_proposed);
    m_needed = needed;
    showState();
}

void ChamberList::propose(std::optional<int> number)
{
    const int onlyFree = count() == 1 ? 0 : -1;
    m_proposed = number ? findData(*number) : onlyFree;
    if (m_needed)
        setCurrentIndex(m_proposed);
}

void ChamberList::setKept(bool kept)
{
    m_kept = kept;
    showState();
}

void ChamberList::showState()
{
    const bool mustChoose = m_needed && !m_kept;
    setPlaceholderText(mustChoose && count() == 0 ? "None is free" : "");
    setEnabled(mustChoose);
}

} // namespace frontend::start
