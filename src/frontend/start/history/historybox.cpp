/*
 * An editable box whose list is replaced as a whole whenever it changes: the entries are read out,
 * sorted as the order asks and put back by offer(), together with the text of the field.
 */
#include "frontend/start/history/historybox.h"

#include "frontend/start/history/historyfile.h"
#include "frontend/start/rules/fieldtexts.h"

namespace frontend::start {
namespace {

void sortAlphabetically(QStringList &entries)
{
    std::ranges::stable_sort(entries, {}, [](const QString &entry) { return entry.toCaseFolded(); });
}

void SortHistoryByValue(QStringList &entries)
{
    std::ranges::stable_sort(entries, {}, leadingNumber);
}

} // namespace

HistoryBox::HistoryBox(const QString &name, HistoryOrder order) : m_order(order)
{
    setObjectName(name);
    setEditable(true);
    // An editable box gets a completer from Qt, so it is taken away after setEditable().
    setCompleter(nullptr);
    setInsertPolicy(NoInsert);
    setDuplicatesEnabled(true); // or leaving the field would put in an entry that differs in letter case
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(6);
}

QStringList HistoryBox::entries() const
{
    QStringList texts;
    for (int index = 0; index < count(); ++index)
        texts << itemText(index);
    return texts;
}

void HistoryBox::setEntries(QStringList entries)
{
    if (m_order == HistoryOrder::Alphabetical)
        sortAlphabetically(entries);
    offer(entries, {});
}

void HistoryBox::AddToHistory()
{
    QStringList list = entries();
    // Outer spaces don't count but letter case does: beside "AB", the text " AB " adds nothing and
    // "ab" is added.
    if (!holdsEntry(list, currentText()))
        list << currentText();
    if (m_order == HistoryOrder::Alphabetical)
        sortAlphabetically(list);
    else if (m_order == HistoryOrder::ByValue)
        SortHistoryByValue(list);
    offer(list, currentText());
}

void HistoryBox::offer(const QStringList &entries, const QString &text)
{
    clear();
    addItems(entries);
    // The index is -1 for a text that isn't literally in the list. The text is set last, since
    // choosing an index changes it.
    setCurrentIndex(int(entries.indexOf(text)));
    setEditText(text);
}

} // namespace frontend::start
