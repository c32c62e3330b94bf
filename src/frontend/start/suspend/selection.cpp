#include "frontend/start/dialogs.h"
#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/suspend/commands.h"
#include "frontend/startup/state/state.h"
#include "widgets/fields/controls.h"
#include "widgets/input/quickkeys.h"
#include "widgets/windows/dialog.h"

#include <QVBoxLayout>

namespace frontend {
namespace {

using namespace start;

// One of several commands, for the channel that its title names or for many.
class SelectionDialog final : public widgets::Dialog
{
public:
    SelectionDialog(const QString &name, const std::optional<Aim> &aim, QWidget &mainWindow)
        : Dialog(name, aim ? "Channel: " + signedText(shownNumber(aim->channel)) : "Channel: none",
                 &mainWindow),
          m_channel(aim ? std::optional(aim->channel) : std::nullopt)
    {
        setAttribute(Qt::WA_DeleteOnClose);
    }

    std::optional<int> channel() const { return m_channel; }

    QRadioButton *addOption(const QString &name, const QString &caption, std::function<void()> command)
    {
        QRadioButton *option = add(widgets::radioButton(name, caption, m_options.empty()));
        m_options.emplace_back(option, std::move(command));
        return option;
    }

    void addButtons(const QString &name, const QString &caption, const QString &cancelName)
    {
        setEnterButton(addButton(
            name, caption, [this] { carryOut(); }, QDialogButtonBox::AcceptRole));
        setEscapeButton(addButton(
            cancelName, "&Cancel", [this] { close(); }, QDialogButtonBox::RejectRole));
        layout()->setSizeConstraint(QLayout::SetFixedSize);
    }

private:
    void carryOut()
    {
        const auto chosen =
            std::ranges::find_if(m_options, [](const auto &o) { return o.first->isChecked(); });
        const std::function<void()> command = chosen->second;
        hide();
        // Not the whole program's pointer: the command may ask for a range or a login.
        parentWidget()->setCursor(Qt::WaitCursor);
        command();
        parentWidget()->unsetCursor();
        deleteLater();
    }

    const std::optional<int> m_channel;
    std::vector<std::pair<QRadioButton *, std::function<void()>>> m_options;
};

// Its title would name the channel of the earlier command.
void closeEarlier(QWidget &mainWindow, const QString &name)
{
    for (QWidget *dialog : mainWindow.findChildren<QWidget *>(name, Qt::FindDirectChildrenOnly)) {
        if (dialog->isVisible())
            dialog->close();
    }
}

QString rangeCaption(const std::optional<ChannelRange> &range)
{
    const QString caption = "Range of Channels ";
    return range ? caption + signedText(shownNumber(range->first)) + " to "
                       + signedText(shownNumber(range->last))
                 : caption;
}

} // namespace

void openSuspendDialog(QWidget &mainWindow, const std::optional<Aim> &aim)
{
    closeEarlier(mainWindow, "selSuspend");
    widgets::awaitQuickEnter();
    auto *dialog = new SelectionDialog("selSuspend", aim, mainWindow);
    QRadioButton *one =
        dialog->addOption("selected", "S&elected Channel", [aim] { suspendSelected(aim->channel); });
    QRadioButton *range = dialog->addOption("range", "&Range of Channels", suspendRange);
    one->setEnabled(aim.has_value());
    (aim ? one : range)->setChecked(true);
    dialog->addOption("AllAct", "&All Active Channels", suspendAll);
    dialog->addButtons("suspend", "&Suspend", "cancel");
    dialog->setWindowModality(Qt::WindowModal);
    dialog->show();
}

void openResumeDialog(QWidget &mainWindow, const Aim &aim)
{
    closeEarlier(mainWindow, "selResume");
    const std::optional<ChannelRange> range = suspendedRange();
    const bool resumesMany = settings().SystemType != 4 && settings().SystemType != 5;
    auto *dialog = new SelectionDialog("selResume", aim, mainWindow);
    auto add = [&, number = 0](const QString &caption, std::function<void()> command, Qt::GlobalColor color,
                               bool enabled) mutable {
        QRadioButton *option =
            dialog->addOption(QString("opRes%1").arg(number++), caption, std::move(command));
        option->setEnabled(enabled);
        if (enabled)
            widgets::setColors(*option, color);
        return option;
    };
    add(
        "Selected Channel", [aim] { resumeSelected(aim); }, Qt::blue, true);
    add(
        rangeCaption(range), [range] { resumeRange(*range); }, Qt::blue,
        resumesMany && range && range->first < range->last)
        ->setToolTip("The range that was suspended last");
    add("All Suspended or Shutdown", resumeAll, Qt::blue, resumesMany);
    dialog->content()->addSpacing(dialog->fontMetrics().height() / 2);
    add(
        "Selected Power Fail Channel", [aim] { resumeAfterPowerFailure(aim); }, Qt::red, resumesMany);
    add("All Power Fail Channels", resumeAllAfterPowerFailure, Qt::red, resumesMany);
    dialog->addButtons("Command1", "&Resume", "Command2");
    dialog->show(); // not modal, or nothing could be suspended meanwhile
}

void closeResumeDialog(QWidget &mainWindow, std::optional<int> unlessFor)
{
    for (QWidget *dialog : mainWindow.findChildren<QWidget *>("selResume", Qt::FindDirectChildrenOnly)) {
        if (dialog->isVisible() && dynamic_cast<SelectionDialog &>(*dialog).channel() != unlessFor)
            dialog->close();
    }
}

void closeSelectionDialogs(QWidget &mainWindow)
{
    for (const char *name : {"selSuspend", "selResume"})
        closeEarlier(mainWindow, name);
}

} // namespace frontend
