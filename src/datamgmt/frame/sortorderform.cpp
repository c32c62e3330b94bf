/*
 * Lets the user choose how data files are sorted. The FileOrder that askFileOrder returns is
 * itself the comparison to sort with.
 */
#include "datamgmt/frame/sortorderform.h"

#include "platform/files/paths.h"
#include "widgets/fields/radiogroup.h"

namespace datamgmt {

bool FileOrder::operator()(const File &first, const File &second) const
{
    // Descending swaps the files instead of negating the result, so equal files still give false
    // both ways, as std::sort demands.
    if (isDescending)
        return FileOrder{type}(second, first);
    if (type == StartDate)
        return first.start < second.start;
    // The extension of a data file carries its channel, and is compared as a text.
    const auto key = type == Channel ? platform::extensionOf : platform::baseNameOf;
    // As texts, channel 10 comes before channel 2.
    return key(first.path).compare(key(second.path), Qt::CaseInsensitive) < 0;
}

std::optional<FileOrder> askFileOrder(QWidget *parent)
{
    static FileOrder last;
    widgets::Dialog dialog("SortOrderForm", "Sort data files", parent);
    auto *type = dialog.add(new widgets::RadioGroup("SortTypeRG", "Sort type",
                                                    {"File name", "Channel", "Start date"}, last.type));
    auto *order = dialog.add(
        new widgets::RadioGroup("SortOrderRG", "Sort order", {"Ascending", "Descending"}, last.isDescending));
    dialog.addOkCancel();
    if (!runModal(dialog))
        return std::nullopt;
    // The buttons stand in the order of Type, so the index converts directly. Cancelling leaves
    // the last choice as it was.
    last = {FileOrder::Type(type->current()), order->current() == 1};
    return last;
}

} // namespace datamgmt
