#include "editors/waveform/windows/editpanel.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QGridLayout>

namespace waveform {
namespace {

using widgets::button;
using widgets::choice;
using widgets::Form;
using widgets::textField;

// The letter of the choice; 0 without one. "Current", "Power" and "Voltage" have those of the file.
char letterOf(const QComboBox &list)
{
    static const std::map<QString, char> letters = {
        {"Charge", 'C'}, {"Discharge", 'D'}, {"Current", 'I'},      {"Power", 'P'}, {"Voltage", 'V'},
        {"Time", 'T'},   {"No Report", 'N'}, {"End of Level", 'X'}, {">=", '>'},    {"<=", '<'}};
    const auto found = letters.find(list.currentText());
    return found == letters.end() ? char(0) : found->second;
}

QWidget *box(const QString &title, QWidget *form, std::initializer_list<widgets::Item> buttons)
{
    return widgets::group(title, widgets::column({form, widgets::row(buttons), widgets::stretch}));
}

} // namespace

EditPanel::EditPanel(LevelEditor &editor) : m_editor(editor)
{
    auto *grid = new QGridLayout(this);
    grid->addWidget(numberBox(), 0, 0);
    grid->addWidget(blockBox(), 1, 0);
    grid->addWidget(typeBox(), 0, 1);
    grid->addWidget(durationBox(), 1, 1);
    grid->addWidget(modeBox(), 0, 2, 2, 1);
    grid->addWidget(rangeBox(), 0, 3);
    grid->addWidget(limitBox(), 1, 3);
    grid->addWidget(endBox(), 0, 4, 2, 1);
    grid->addWidget(reportBox(), 0, 5, 2, 1);
    grid->setColumnStretch(6, 1);
}

QWidget *EditPanel::numberBox()
{
    auto *number = textField("LvlNumEdit");
    const auto apply = [this, number] { m_editor.changeNumber(number->text()); };
    return widgets::group("Number of Levels",
                          widgets::row({number, button("ApplyNumBtn", "Apply number", apply)}));
}

QWidget *EditPanel::blockBox()
{
    auto *form = new Form;
    m_single = form->add({}, widgets::checkBox("SingleLevelCB", "Single Level"));
    m_from = form->add("From:", textField("FromEdit"));
    m_to = form->add("To:", textField("ToEdit"));
    connect(m_single, &QCheckBox::toggled, form, [this, form](bool single) {
        form->setRowVisible(m_to, !single);
        for (auto *label : form->findChildren<QLabel *>()) {
            if (label->buddy() == m_from)
                label->setText(single ? "Level:" : "From:");
        }
    });
    return widgets::group("Levels to Edit", widgets::column({form, widgets::stretch}));
}

QWidget *EditPanel::typeBox()
{
    auto *type = choice("TypeSelect", {"Charge", "Discharge"}, -1);
    return widgets::group("Level Type:",
                          widgets::row({type, button("ApplyTypeBtn", "Apply Type", [this, type] {
                                            changeBlock([&](Levels &levels, LevelBlock block) {
                                                return applyType(levels, block, letterOf(*type));
                                            });
                                        })}));
}

QWidget *EditPanel::modeBox()
{
    auto *form = new Form;
    const QStringList modes = {"Current", "Power", "Voltage"};
    auto *mode = form->add("Mode:", choice("ModeSelect", modes.first(m_editor.isVeruZuv() ? 2 : 3), -1));
    auto *value = form->add("Mode Value:", textField("MValEdit"));
    auto *increment = form->add("Increment by:", textField("MIncEdit"));
    return box("Mode", form,
               {button("ApplyModeBtn", "Apply Mode",
                       [=, this] { applyMode(letterOf(*mode), value->text(), increment->text()); }),
                button("ClearModeBtn", "Clear Mode", [this] { changeBlock(clearMode); })});
}

QWidget *EditPanel::limitBox()
{
    auto *form = new Form;
    auto *limit = form->add("Limit:", choice("LimitSelect", {"Current", "Power", "Voltage"}, -1));
    auto *value = form->add("Limit Value:", textField("LimValEdit"));
    return box("Limit", form,
               {button("ApplyLimitBtn", "Apply Limit",
                       [=, this] {
                           changeBlock([&](Levels &levels, LevelBlock block) {
                               return applyLimit(levels, block, letterOf(*limit), value->text());
                           });
                       }),
                button("ClearLimitBtn", "Clear Limit", [this] { changeBlock(clearLimit); })});
}

QWidget *EditPanel::durationBox()
{
    auto *form = new Form;
    auto *value = form->add("Duration:", textField("DurEdit"), "s");
    auto *increment = form->add("Increment:", textField("DurIncEdit"), "s");
    return box("Duration", form, {button("ApplyDurBtn", "Apply Duration", [=, this] {
                   changeBlock([&](Levels &levels, LevelBlock block) {
                       return applyDuration(levels, block, value->text(), increment->text());
                   });
               })});
}

QWidget *EditPanel::endBox()
{
    auto *form = new Form;
    auto *type = form->add("End Type:", choice("EndSelect", {"Voltage", "Current"}, -1));
    auto *oper = form->add("Operator:", choice("OpSelect", {">=", "<="}, -1));
    auto *value = form->add("End Value:", textField("EndValEdit"));
    return box("End", form,
               {button("ApplyEndBtn", "Apply End",
                       [=, this] {
                           changeBlock([&](Levels &levels, LevelBlock block) {
                               return applyEnd(levels, block, letterOf(*type), letterOf(*oper),
                                               value->text());
                           });
                       }),
                button("ClearEndBtn", "Clear End ", [this] { changeBlock(clearEnd); })});
}

QWidget *EditPanel::reportBox()
{
    auto *form = new Form;
    auto *type =
        form->add("Report Type:",
                  choice("ReportSelect", {"Voltage", "Current", "Time", "End of Level", "No Report"}, -1));
    auto *value = form->add("Report Value:", textField("ReportValueEdit"));
    auto *interval = textField("RptIntEdit", "1");
    auto *unit = choice("ReportIntComb", {"Levels", "Secs."});
    form->add("Level Interval:", widgets::row({interval, unit}));
    return box("Report", form,
               {button("ApplyReportBtn", "Apply Report",
                       [=, this] {
                           changeBlock([&](Levels &levels, LevelBlock block) {
                               return applyReport(levels, block,
                                                  {.report = letterOf(*type),
                                                   .value = value->text(),
                                                   .everySeconds = unit->currentIndex() == 1,
                                                   .interval = interval->text()});
                           });
                       }),
                button("ClearReportBtn", "Clear Reports", [this] { changeBlock(clearReport); })});
}

QWidget *EditPanel::rangeBox()
{
    auto *range = choice("RangeSelect", {"1", "2", "3", "4", "Auto", "Auto Select"}, -1);
    return widgets::group("Range", widgets::row({range, button("ApplyRangeBtn", "Apply Range", [this, range] {
                                                     applyRange(range->currentText());
                                                 })}));
}

void EditPanel::changeBlock(const BlockChange &change, Selection &select)
{
    m_editor.change([&](Levels &levels) {
        const SelectionTexts texts{m_single->isChecked(), m_from->text(), m_to->text()};
        return select(texts, levels.size()).and_then([&](LevelBlock block) {
            return checkWholeRows(block, m_editor.shownLevels(), levels.size()).and_then([&] {
                return change(levels, block);
            });
        });
    });
}

void EditPanel::applyMode(char mode, const QString &value, const QString &increment)
{
    const SpecTexts *limits = m_editor.isVeruZuv() ? &m_editor.specTexts() : nullptr;
    changeBlock(
        [&](Levels &levels, LevelBlock block) {
            return waveform::applyMode(levels, block, {mode, value, increment, limits});
        },
        selectLevelsForMode);
}

void EditPanel::applyRange(const QString &choice)
{
    using platform::Button;
    if (choice.isEmpty())
        return;
    if (choice != "Auto Select") {
        const auto range = choice == "Auto" ? quint8(Range::Auto) : quint8(choice.toInt());
        return changeBlock([&](Levels &levels, LevelBlock block) { return setRange(levels, block, range); });
    }
    if (m_editor.specTexts().rangeCell(Range::Full, SpecTexts::Charge).isEmpty()) {
        const bool goesOn = platform::ask({.text = "No Channel Spec Loaded, Select a Channel and Continue?",
                                           .severity = platform::Severity::Question,
                                           .buttons = {Button::Yes, Button::No}})
                            == Button::Yes;
        if (!goesOn || !m_editor.askChannel())
            return;
    }
    changeBlock(
        [&](Levels &levels, LevelBlock block) { return selectRanges(levels, block, m_editor.spec()); });
}

} // namespace waveform
