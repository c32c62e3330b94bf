#include "frontend/start/pages/chamberlist.h"

#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/offers.h"

namespace frontend::start {

ChamberList::ChamberList(const QString &name)
{
    setObjectName(name);
}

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
    setPlaceholderText(needed && count() == 0 ? "None is free" : "");
    if (!needed)
        setCurrentIndex(-1);
    setEnabled(m_needed && !m_kept);
}

void ChamberList::setKept(bool kept)
{
    m_kept = kept;
    setEnabled(m_needed && !m_kept);
}

} // namespace frontend::start
