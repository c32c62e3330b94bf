/*
 * Shows a table of one channel's calibration constants and lets some of them be typed in.
 * showChannel builds the list of targets, and the columns look up their texts by row number in
 * that list: values in force come from the session's tester, new ones from its newConstants. The
 * table holds no values of its own, so showChannel has to be called again after the channel or its
 * constants change. A typed pair goes into newConstants first and is then saved, and the end of
 * the saving refreshes the table.
 */
#include "calibration/windows/calibrate/constantspanel.h"

#include "calibration/core/constants/saving.h"
#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/results/caldates.h"
#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"

#include <QAction>
#include <QBoxLayout>

namespace calibration {
namespace {

QString slopeText(double slope)
{
    return platform::shownNumber(slope, 6);
}

QString offsetText(double offset)
{
    return platform::shownNumber(offset, 0);
}

QString rangeText(const Tester &tester, const Target &target)
{
    // External targets are answered before the channel's limits are read, as their text depends on
    // the direction alone.
    if (target.isExternal())
        return target.charges ? "ECC" : "ELC";
    const records::ChParm &channel = tester.ChParms[target.channel];
    if (target.isVoltage())
        return QString("Voltage, %1 to %2 V").arg(channel.minV).arg(channel.maxV);
    return QString("Range %1, %2 A")
        .arg(target.range)
        .arg(platform::localized(
            platform::formatGeneral(GetMaxCurrent(tester, target.channel, target.range, target.charges), 6)));
}

} // namespace

ConstantsPanel::ConstantsPanel(Session &session) : m_session(session)
{
    // Makes a column whose cell finds the target of a row in m_rows and hands it to text. The
    // lambda holds this and not the rows, so it sees what showChannel stored last. A row number
    // must stay below the size of m_rows.
    const auto column = [this](const QString &title, auto text, const QString &widest = {}) {
        return widgets::Column{
            .title = title,
            .cell = [=, this](int row) { return widgets::Cell(text(m_rows[std::size_t(row)])); },
            .widest = widest};
    };
    // A target without new constants gets an empty cell, which tells it apart from a new value of
    // 0.
    const auto newOnes = [this](const Target &target, auto text) {
        const auto found = m_session.newConstants.find(target);
        return found == m_session.newConstants.end() ? QString() : text(found->second);
    };
    const QString slope = "0.000000", offset = "-00000";
    m_model = new widgets::TableModel(
        {column(
             "Mode", [](const Target &target) { return ModeName(target.charges); }, "Discharge"),
         column(
             "Range", [this](const Target &target) { return rangeText(m_session.tester, target); },
             "Range 3, 0.00000 A"),
         column(
             "Slope",
             [this](const Target &target) {
                 return slopeText(slopeOffsetOf(m_session.tester, target).slope);
             },
             slope),
         column(
             "Offset",
             [this](const Target &target) {
                 return offsetText(slopeOffsetOf(m_session.tester, target).offset);
             },
             offset),
         column(
             "New Slope",
             [=](const Target &target) {
                 return newOnes(target, [](const SlopeOffset &values) { return slopeText(values.slope); });
             },
             slope),
         column(
             "New Offset",
             [=](const Target &target) {
                 return newOnes(target, [](const SlopeOffset &values) { return offsetText(values.offset); });
             },
             offset),
         column(
             "Calibrated",
             [this](const Target &target) {
                 return calDateText(m_session.tester, m_session.verifyData, target);
             },
             "30 Sep 2026")});
    QTableView *view = widgets::tableView("ChCalGroup", m_model);
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(view);

    // The constants of these systems may be typed.
    if (m_session.tester.settings.SystemType != 7)
        return;
    // With this policy Qt builds the context menu from the actions that are added to the view
    // below.
    view->setContextMenuPolicy(Qt::ActionsContextMenu);
    const auto add = [&](const char *name, const char *caption, const char *title, bool charges, int range) {
        // The channel is read when the action is triggered, so the entry edits the channel
        // selected then, not the one at construction.
        view->addAction(widgets::action(view, {.name = name, .caption = caption}, [=, this] {
            editByHand(title, {m_session.channel, charges, range});
        }));
    };
    add("ManuallyEditChargeVoltage1", "Manually Edit Charge Voltage", "Voltage Charge", true, voltageRange);
    add("ManuallyEditR4Charge1", "Manually Edit R4 Charge", "R4 Charge", true, fullRange);
    add("ManuallyEditR4Discharge1", "Manually Edit R4 Discharge", "R4 Discharge", false, fullRange);
}

// Lists the rows in the order shown: charge from the full range down to the voltage, discharge
// likewise, then the external ones. Mode 1 adds the external charge row, 2 the discharge row and 3
// both.
std::vector<Target> ConstantsPanel::targets() const
{
    const Tester &tester = m_session.tester;
    const int channel = m_session.channel, mode = tester.ExtParams[channel].mode;
    const Ranges has = usableRanges(tester.settings.SystemType, tester.boardTypeOf(channel));
    std::vector<Target> found;
    for (const bool charges : {true, false}) {
        for (int range = fullRange; range >= voltageRange; --range) {
            // The full range and the voltage are listed whatever usableRanges says, and the ranges
            // between them need their flag. If range 2 isn't usable, it is missing for charge and
            // for discharge.
            if (range == fullRange || range == voltageRange || has[std::size_t(range)])
                found.push_back({channel, charges, range});
        }
    }
    if (mode == 1 || mode == 3)
        found.push_back({channel, true, externalRange});
    if (mode == 2 || mode == 3)
        found.push_back({channel, false, externalRange});
    return found;
}

void ConstantsPanel::showChannel()
{
    // The rows must be replaced before the refresh, since the cells index into m_rows up to the
    // new count.
    m_rows = targets();
    m_model->refresh(int(m_rows.size()));
}

void ConstantsPanel::editByHand(const char *title, const Target &target)
{
    const auto known = m_session.newConstants.find(target);
    // New constants that are already waiting are edited further, in preference to those in force.
    const SlopeOffset before =
        known == m_session.newConstants.end() ? slopeOffsetOf(m_session.tester, target) : known->second;
    const QString mode = ModeName(target.charges).toLower();
    // Cancel gives back the offered text, so it means "unchanged" and doesn't end the edit: after
    // a cancelled slope the offset is still asked for.
    const auto typed = [&](const char *what, const QString &text) {
        return platform::askText(QString("%1 %2").arg(title, what),
                                 QString("Enter new %1 %2.").arg(mode, what), text)
            .value_or(text);
    };
    const QString slope = typed("Slope", slopeText(before.slope)),
                  offset = typed("Offset", offsetText(before.offset));
    // Texts are compared, not numbers, because the texts are rounded. A slope of 1.0000004 is
    // offered as 1.000000, and leaving both texts alone must not store the rounded value. Once
    // either text differs, both values are read from their texts.
    if (slope == slopeText(before.slope) && offset == offsetText(before.offset))
        return;
    const auto newSlope = numberIn(slope), newOffset = numberIn(offset);
    if (!newSlope)
        return complain(slope + " is not a valid slope entry.");
    if (!newOffset)
        return complain(offset + " is not a valid offset entry.");
    // Both numbers are valid by now, so a bad entry can't leave half a pair behind.
    // SaveCalibration is given the target and not the values, so they must be in newConstants
    // first.
    m_session.newConstants[target] = {.slope = *newSlope, .offset = *newOffset};
    SaveCalibration(m_session, m_steps, {target}, [this](const Result<SavedConstants> &saved) {
        showChannel();
        // The error has to be ruled out before saved is dereferenced. As there is a single target,
        // one rejection means that nothing was stored.
        if (!saved)
            complain(saved.error());
        else if (saved->rejected > 0)
            warn("The slope or the offset is beyond the limits in System.ini or those of the board, so "
                 "nothing was saved.");
        else
            inform("Change saved");
    });
}

} // namespace calibration
