/*
 * Shows option letters as range buttons and check boxes and turns them back into letters.
 * OptionFields is the shared part: it fills its widgets from a StepOptions and reads them again in
 * options(). The two edit functions put it in a dialog, adapt it to a step or a pulse, and hand
 * over the result only after OK. A range letter and its button are linked by position alone, the
 * index in allRanges being that of the button.
 */
#include "procedure_editor/dialogs/options.h"

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/editing/special/options.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {
namespace {

constexpr char waveformCounting[] = "The levels within a waveform step are natively signed. I.e., the Ah and "
                                    "Wh are incremented in the waveforms "
                                    "charge levels and decremented in discharge levels. Setting this option "
                                    "inverts that action for the entire "
                                    "waveform step, with charge levels decrementing Ah and Wh and discharge "
                                    "levels incrementing those values. \n\n"
                                    "If the waveform step is used as part of an overall discharge procedure, "
                                    "this option should be set (along "
                                    "with Ah and Wh reset inhibit at step start).";

// Any letter other than Y or y, the null character included, leaves the box unticked. letterOf
// writes only Y or N, so a lowercase y comes back as Y.
QCheckBox *optionBox(const QString &name, const QString &caption, char letter)
{
    return checkBox(name, caption, letter == 'Y' || letter == 'y');
}

char letterOf(const QCheckBox *box)
{
    return box->isChecked() ? 'Y' : 'N';
}

} // namespace

OptionFields::OptionFields(const StepOptions &options, const QString &ranges, const QString &scope)
    : countDown(optionBox("CountDown", "Count down Amp-Hr and Watt-Hr this step", options.Option3)),
      scopeTrace(optionBox("ScopeTrace", "Show Scope Trace" + scope, options.Option4)),
      m_range(new RadioGroup("Range", "Select Range",
                             {"Automatic ", "Range 4", "Range 3", "Range 2", "Range 1"})),
      m_keepTime(optionBox("InhibitTime", "Inhibit step time reset" + scope, options.Option1)),
      m_keepCounts(
          optionBox("InhibitCounts", "Inhibit Amp-Hr and Watt-Hr reset at change of step", options.Option2))
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_range, 0, Qt::AlignTop);
    layout->addWidget(column({m_keepTime, m_keepCounts, countDown, scopeTrace, stretch}), 1);
    const QString all = allRanges;
    const qsizetype current = all.indexOf(QChar::fromLatin1(options.StepRange));
    // A letter that allRanges doesn't contain falls back to Range 4.
    m_range->setCurrent(int(current < 0 ? all.indexOf(u'4') : current));
    // Hiding a button doesn't unselect it, so the caller must see to it that the current range is
    // among those offered.
    for (int index = 0; index < all.size(); ++index)
        m_range->button(index)->setVisible(ranges.contains(all[index]));
    // Without ranges the whole group is hidden, but options() still returns the letter chosen
    // above.
    m_range->setVisible(!ranges.isEmpty());
    scopeTrace->setVisible(isNextGeneration());
}

StepOptions OptionFields::options() const
{
    // Systems other than the next generation get the null character here instead of N.
    return {allRanges[m_range->current()], letterOf(m_keepTime), letterOf(m_keepCounts), letterOf(countDown),
            isNextGeneration() ? letterOf(scopeTrace) : '\0'};
}

bool editStepOptions(QWidget *parent, TStepInfo &step)
{
    const OptionsOffer offer = optionsOfferFor(step);
    Dialog dialog("StepOptionsFrm", "Step Options", parent);
    auto *fields = dialog.add(new OptionFields(offer.options, offer.ranges, " this step"));
    fields->scopeTrace->setEnabled(offer.scopeTrace);
    // With no range to choose, the count-down box speaks of charge only, and the help button
    // explains how a waveform step counts.
    if (offer.ranges.isEmpty()) {
        fields->countDown->setText("Count down charge Amp-Hr and Watt-Hr this step");
        dialog.addButton(
            "HelpBtn", "?", [] { inform(waveformCounting); }, QDialogButtonBox::HelpRole);
    }
    dialog.addOkCancel();
    if (!runModal(dialog))
        return false;
    step.Options = fields->options();
    return true;
}

std::optional<QString> editPulseOptions(QWidget *parent, const QString &options)
{
    // A lowercase y is read as not set here, whereas optionBox would tick the box for it.
    StepOptions shown = StepOptions::fromText(QString(options).replace(u'y', u'N'));
    // Automatic isn't among the ranges offered below; left alone, its hidden button would stay
    // selected and A would be returned.
    if (shown.StepRange == 'A')
        shown.StepRange = '4';
    Dialog dialog("PulseOptionsFrm", "Pulse Options", parent);
    auto *fields = dialog.add(new OptionFields(shown, "4321"));
    // The disabled box keeps its state, so the count-down letter passes through unchanged.
    fields->countDown->setEnabled(false);
    fields->scopeTrace->hide();
    dialog.addOkCancel();
    if (!runModal(dialog))
        return {};
    StepOptions chosen = fields->options();
    // options() can return a letter for the hidden scope trace box, so it is cleared before the
    // text is made.
    chosen.Option4 = 0;
    return chosen.text();
}

} // namespace editor
