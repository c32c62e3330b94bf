/*
 * Asks the operator for one line of text in a modal form, and builds the question for a channel
 * range out of two such prompts. The form checks the entry when OK is pressed and stays open until
 * it fits the kind asked for. A flag shared by all callers lets only one prompt be open at a time.
 * An empty text stands for Cancel, so callers test for it before they use the entry.
 */
#include "frontend/startup/operator/prompt.h"

#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/mainwindow.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/input/wholeentries.h"
#include "widgets/windows/dialog.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

namespace frontend {
namespace {

constexpr int entryWidth = 250;

bool PromptOpen = false;

bool isAcceptable(const QString &entry, InputKind kind)
{
    static const QRegularExpression notWhole("[,.eE]");
    if (kind == InputKind::Anything)
        return true;
    // A whole number is judged by how it is written and not by its value: "2.0" and "1e3" are
    // refused.
    return widgets::typedNumber(entry) && (kind == InputKind::Number || !entry.contains(notWhole));
}

} // namespace

QString PromptOperator(const QString &prompt, InputKind kind, const QString &proposal)
{
    if (PromptOpen)
        return {};
    // Resets the flag on every way out; if it stayed set, each later prompt would return empty at
    // once.
    const QScopedValueRollback open(PromptOpen, true);

    widgets::Dialog form("InputForm", "Operator enter data for:", mainWindow().frame());
    // The pair goes first; otherwise "\r\n" would become two line breaks.
    form.add(widgets::label("PromptLabel", QString(prompt).replace("\r\n", "\n").replace(u'\r', u'\n')));
    QLineEdit *text = form.add(widgets::textField("Text", proposal));
    text->setMinimumWidth(entryWidth);
    text->selectAll();
    text->setFocus();
    widgets::takeWholeEntries(*text);
    form.addOkCancel([text, kind] {
        const QString entry = text->text().trimmed();
        if (isAcceptable(entry, kind))
            return true;
        // The complaint takes the place of the entry and is selected, so that the next key typed
        // overwrites it. Returning false keeps the form open.
        text->setText(entry + " is not a valid number.");
        text->selectAll();
        text->setFocus();
        return false;
    });
    return widgets::runModal(form) ? text->text().trimmed() : QString();
}

std::optional<ChannelRange> AskChannelRange()
{
    const QString start = PromptOperator("Enter Starting Channel : ", InputKind::WholeNumber);
    if (start.isEmpty())
        return std::nullopt;
    const QString end = PromptOperator("Enter Ending Channel :", InputKind::WholeNumber);
    if (end.isEmpty())
        return std::nullopt;

    // Numbers too long for 64 bits become 0 here. The same number twice gives a range of one
    // channel.
    const auto first = channelOfShownNumber(start.toLongLong());
    const auto last = channelOfShownNumber(end.toLongLong());
    if (first && last && *first <= *last)
        return ChannelRange{*first, *last};
    alert("Selection is not in the range of system channels.");
    return std::nullopt;
}

} // namespace frontend
