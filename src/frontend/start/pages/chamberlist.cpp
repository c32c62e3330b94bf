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
    if (count() == 1)
        setCurrentIndex(0);
}

void ChamberList::setNeeded(bool needed)
{
    m_needed = needed;
    if (!needed)
        setCurrentIndex(-1);
    showState();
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
