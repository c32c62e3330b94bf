#include "editors/waveform/windows/editpanel.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QGridLayout>
#include <QGroupBox>

namespace waveform {
namespace {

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

QString titleOf(const QGroupBox &box)
{
    return box.title().remove(u':');
}

const QGroupBox &boxAround(const QWidget &content)
{
    const QWidget *around = content.parentWidget();
    while (!qobject_cast<const QGroupBox *>(around))
        around = around->parentWidget();
    return *static_cast<const QGroupBox *>(around);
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
    for (auto *box : findChildren<QGroupBox *>()) {
        if (!box->isAncestorOf(m_from)) // these only say which levels
            noteEntries(*box);
    }
}

QString EditPanel::unapplied() const
{
    const QString boxes = u'"' + m_unapplied.join("\", \"") + u'"';
    return m_unapplied.isEmpty() ? QString()
                                 : (m_unapplied.size() == 1 ? "Entry" : "Entries") + (" under " + boxes);
}

void EditPanel::noteEntries(QGroupBox &box)
{
    const auto note = [this, title = titleOf(box)] {
        if (!m_unapplied.contains(title))
            m_unapplied << title;
    };
    for (auto *field : box.findChildren<QLineEdit *>())
        connect(field, &QLineEdit::textEdited, this, note);
    for (auto *list : box.findChildren<QComboBox *>())
        connect(list, &QComboBox::activated, this, note);
}

QPushButton *EditPanel::command(const QString &name, const QString &caption, std::function<bool()> apply)
{
    QPushButton *made = widgets::button(name, caption);
    connect(made, &QPushButton::clicked, this, [this, made, apply = std::move(apply)] {
        if (apply())
            m_unapplied.removeAll(titleOf(boxAround(*made)));
    });
    return made;
}

QWidget *EditPanel::numberBox()
{
    auto *number = textField("LvlNumEdit");
    const auto apply = [this, number] { return m_editor.changeNumber(number->text()); };
    return widgets::group("Number of Levels",
                          widgets::row({number, command("ApplyNumBtn", "Apply number", apply)}));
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
                          widgets::row({type, command("ApplyTypeBtn", "Apply Type", [this, type] {
                                            return changeBlock([&](Levels &levels, LevelBlock block) {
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
               {command("ApplyModeBtn", "Apply Mode",
                        [=, this] { return applyMode(letterOf(*mode), value->text(), increment->text()); }),
                command("ClearModeBtn", "Clear Mode", [this] { return changeBlock(clearMode); })});
}

QWidget *EditPanel::limitBox()
{
    auto *form = new Form;
    auto *limit = form->add("Limit:", choice("LimitSelect", {"Current", "Power", "Voltage"}, -1));
    auto *value = form->add("Limit Value:", textField("LimValEdit"));
    return box("Limit", form,
               {command("ApplyLimitBtn", "Apply Limit",
                        [=, this] {
                            return changeBlock([&](Levels &levels, LevelBlock block) {
                                return applyLimit(levels, block, letterOf(*limit), value->text());
                            });
                        }),
                command("ClearLimitBtn", "Clear Limit", [this] { return changeBlock(clearLimit); })});
}

QWidget *EditPanel::durationBox()
{
    auto *form = new Form;
    auto *value = form->add("Duration:", textField("DurEdit"), "s");
    auto *increment = form->add("Increment:", textField("DurIncEdit"), "s");
    return box("Duration", form, {command("ApplyDurBtn", "Apply Duration", [=, this] {
                   return changeBlock([&](Levels &levels, LevelBlock block) {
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
               {command("ApplyEndBtn", "Apply End",
                        [=, this] {
                            return changeBlock([&](Levels &levels, LevelBlock block) {
                                return applyEnd(levels, block, letterOf(*type), letterOf(*oper),
                                                value->text());
                            });
                        }),
                command("ClearEndBtn", "Clear End ", [this] { return changeBlock(clearEnd); })});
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
               {command("ApplyReportBtn", "Apply Report",
                        [=, this] {
                            return changeBlock([&](Levels &levels, LevelBlock block) {
                                return applyReport(levels, block,
                                                   {.report = letterOf(*type),
                                                    .value = value->text(),
                                                    .everySeconds = unit->currentIndex() == 1,
                                                    .interval = interval->text()});
                            });
                        }),
                command("ClearReportBtn", "Clear Reports", [this] { return changeBlock(clearReport); })});
}

QWidget *EditPanel::rangeBox()
{
    auto *range = choice("RangeSelect", {"1", "2", "3", "4", "Auto", "Auto Select"}, -1);
    return widgets::group(
        "Range", widgets::row({range, command("ApplyRangeBtn", "Apply Range",
                                              [this, range] { return applyRange(range->currentText()); })}));
}

bool EditPanel::changeBlock(const BlockChange &change, Selection &select)
{
    bool isAny = false; // the mode's selection may be empty
    const bool wentWell = m_editor.change([&](Levels &levels) {
        const SelectionTexts texts{m_single->isChecked(), m_from->text(), m_to->text()};
        return select(texts, levels.size()).and_then([&](LevelBlock block) {
            isAny = block.begin < block.end;
            return checkWholeRows(block, m_editor.shownLevels(), levels.size()).and_then([&] {
                return change(levels, block);
            });
        });
    });
    return wentWell && isAny;
}

bool EditPanel::applyMode(char mode, const QString &value, const QString &increment)
{
    const SpecTexts *limits = m_editor.isVeruZuv() ? &m_editor.specTexts() : nullptr;
    return changeBlock(
        [&](Levels &levels, LevelBlock block) {
            return waveform::applyMode(levels, block, {mode, value, increment, limits});
        },
        selectLevelsForMode);
}

bool EditPanel::applyRange(const QString &choice)
{
    using platform::Button;
    if (choice.isEmpty())
        return m_editor.change([](Levels &) { return failure("Choose a range first."); });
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
            return false;
    }
    return changeBlock(
        [&](Levels &levels, LevelBlock block) { return selectRanges(levels, block, m_editor.spec()); });
}

} // namespace waveform
