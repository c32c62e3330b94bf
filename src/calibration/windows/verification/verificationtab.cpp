/*
 * Lets the operator edit the points and criteria of verifications and shows at once how the stored
 * verifications fare under them. The constructor builds the fields and ties them to places in the
 * session's settings; showSettings() later fills them and sets the field checks up. Nearly every
 * change ends in regrade(), which grades the stored data, saves the summary log and hands the
 * result to the grids. While the page is hidden regrade() stops early, so enter() calls it again.
 * The display buttons and the settings behind them are kept alike by chooseDisplay().
 */
#include "calibration/windows/verification/verificationtab.h"

#include "calibration/core/reports/consolidatedlog.h"
#include "calibration/core/reports/versets.h"
#include "calibration/windows/equipment/livesettings.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/verification/advancedprecalform.h"
#include "calibration/windows/verification/calreportform.h"
#include "calibration/windows/verification/verifygrids.h"
#include "records/channel.h"
#include "widgets/fields/fieldchecks.h"

#include <QButtonGroup>
#include <QGridLayout>

namespace calibration {
namespace {

using Points = VerificationPoints::Points;

class VerificationTab final : public Tab
{
public:
    explicit VerificationTab(Session &session);

    void showSettings() override;
    void refresh() override { showSettings(); }
    void enter() override { regrade(); }
    bool mayLeave() override;

private:
    QWidget *makePoints();
    QWidget *makeCriteria();
    QWidget *makeDisplay();
    QWidget *makeButtons();
    void addPoints(QGridLayout &grid, int column, const QString &prefix,
                   const LiveSettings::Place<Points> &place);
    QLineEdit *makeLimit(const QString &name, QRadioButton *display,
                         const LiveSettings::Place<VerificationPoints::Criteria> &place);
    void chooseDisplay();
    void regrade();
    void useAdvanced(bool isUsed);
    void openAdvanced();

    VerificationPoints &settings() { return session().settings.verification; }
    VerifyDisplay display() const;

    LiveSettings m_live;
    // Gathered while the fields are built, because the checks need the window and the page has
    // none yet. showSettings() hands them over on its first call.
    std::vector<std::pair<QWidget *, widgets::FieldRule>> m_rules;
    std::unique_ptr<widgets::FieldChecks> m_checks; // of the window that the page is in
    // These are made in the initializer list because makeCriteria() already passes two of them to
    // makeLimit(), before makeDisplay() lays them out.
    QRadioButton *m_displayCurrent, *m_displayVoltage, *m_preCal, *m_postCal;
    QCheckBox *m_useAdvanced = nullptr;
    QPushButton *m_advanced = nullptr;
    QLineEdit *m_reportName = nullptr;
    VerifyGrids *m_grids;
};

VerificationTab::VerificationTab(Session &session)
    : Tab("TabSheet2", session),
      m_live(session),
      m_displayCurrent(widgets::radioButton("DisplayCurrent", "Current")),
      m_displayVoltage(widgets::radioButton("DisplayVoltage", "Voltage")),
      m_preCal(widgets::radioButton("PreCalVerifyRadio", "Pre-Calibration Values")),
      m_postCal(widgets::radioButton("PostCalVerifyRadio", "Post Calibration Values")),
      m_grids(new VerifyGrids)
{
    auto *content = new QVBoxLayout(this);
    content->addWidget(widgets::row({widgets::group("Verify Points", makePoints()),
                                     widgets::group("Settings", makeCriteria()), widgets::stretch}));
    auto *reports =
        widgets::group("Verify Reports", widgets::column({makeDisplay(), m_grids, makeButtons()}));
    content->addWidget(reports, 1);
    auto sets = loadVerSets(session.tester);
    // If the sets can't be loaded, each board type gets a default one: with 3 board types there
    // are 3 default sets, so the list still has an entry for every type.
    session.advancedVerify.VerSets =
        sets.value_or(std::vector<TVerSet>(std::size_t(session.tester.BrdTypes.count())));
    if (!sets) // told once the window is there
        QMetaObject::invokeMethod(
            this, [fault = sets.error()] { warn(fault); }, Qt::QueuedConnection);
}

void VerificationTab::addPoints(QGridLayout &grid, int column, const QString &prefix,
                                const LiveSettings::Place<Points> &place)
{
    // The field's accessor and its rule outlive this call, so they copy `place` and `text`; a
    // reference to `place` would dangle once makePoints() has returned.
    const auto add = [&](int row, const char *letter, QString Points::*text) {
        QLineEdit *field = m_live.text(prefix + letter + "Edit",
                                       [=](Settings &all) -> QString & { return place(all).*text; });
        grid.addWidget(field, row, column);
        if (field->objectName() == u"R1HEdit" || field->objectName() == u"R3HEdit")
            return; // whose texts were never checked
        // An empty point is accepted. With value type 0, a percentage of full scale, 0 and 100
        // pass and 100.5 is refused; with the other unit 150 passes too. The type is read when the
        // check runs, so a unit chosen later counts.
        m_rules.push_back({field, {.check = [=, this]() -> Result<void> {
                               const auto value = numberIn(field->text());
                               if (field->text().isEmpty())
                                   return {};
                               if (!value)
                                   return failure("Entry is not a valid number. Please try again.");
                               if (place(this->session().settings).valueType == 0
                                   && (*value < 0 || *value > 100))
                                   return failure("Verify Point must be positive percentage from 0 to 100.");
                               return {};
                           }}});
    };
    add(1, "H", &Points::high);
    add(2, "M", &Points::mid);
    add(3, "L", &Points::low);
}

QWidget *VerificationTab::makePoints()
{
    auto *points = new QWidget;
    auto *grid = new QGridLayout(points);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    for (int row = 1; const char *title : {"High:", "Mid:", "Low:", "Unit:"})
        grid->addWidget(widgets::label({}, title), row++, 0);
    int column = 0;
    // The title's ++column moves on before the fields are placed, so the first call fills column 1
    // and leaves column 0 to the row labels. Row 0 has the title, rows 1 to 3 the points and row 4
    // the unit.
    const auto add = [&](const QString &title, const QString &prefix, const QString &combo, const char *unit,
                         const LiveSettings::Place<Points> &place) {
        grid->addWidget(widgets::label({}, title), 0, ++column);
        addPoints(*grid, column, prefix, place);
        grid->addWidget(m_live.choice(combo, {"% of Full Scale", unit},
                                      [place](Settings &all) -> int & { return place(all).valueType; }),
                        4, column);
    };
    // Counting down puts the highest range leftmost. Ranges are numbered from 1 but stored from 0,
    // so range 3 edits ranges[2].
    for (int range = rangeCount; range >= 1; --range) {
        const QString name = QString("R%1").arg(range);
        add(QString("Range %1").arg(range), name, name + "VerifyCombo", "Amps",
            [range](Settings &all) -> Points & { return all.verification.ranges[std::size_t(range - 1)]; });
    }
    add("Voltage", "V", "VoltVerifyCombo", "Volts",
        [](Settings &all) -> Points & { return all.verification.voltage; });
    return points;
}

QLineEdit *VerificationTab::makeLimit(const QString &name, QRadioButton *display,
                                      const LiveSettings::Place<VerificationPoints::Criteria> &place)
{
    QLineEdit *field = m_live.text(name, [=](Settings &all) -> QString & { return place(all).limit; });
    // Clearing the field passes here, so that a new number can be typed, while the rule below
    // makes no such exception. A text such as "0.0x" brings a complaint and becomes "0.02"; that
    // setText() runs this handler once more from within, now with a valid number.
    connect(field, &QLineEdit::textChanged, this, [=, this] {
        if (!field->text().isEmpty() && !numberIn(field->text())) {
            complain("Invalid value; try again");
            field->setText("0.02");
        }
        regrade();
    });
    // Entering a limit switches the display to the quantity it judges, so its effect can be seen.
    // If that changes the buttons, chooseDisplay() stores the choice and regrades.
    m_rules.push_back({field,
                       {.check = [field]() -> Result<void> {
                            return numberIn(field->text()) ? Result<void>()
                                                           : failure("Not a valid Value, try again");
                        },
                        .entered = [display] { display->setChecked(true); }}});
    return field;
}

QWidget *VerificationTab::makeCriteria()
{
    using Criteria = VerificationPoints::Criteria;
    const QStringList kinds{"% of Full Scale", "% of Set Point", "% of Reading"};
    const LiveSettings::Place<Criteria> current = [](Settings &all) -> Criteria & {
        return all.verification.current;
    },
                                        voltage = [](Settings &all) -> Criteria & {
                                            return all.verification.voltageCriteria;
                                        };
    auto *criteria = new QWidget;
    auto *grid = new QGridLayout(criteria);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    const auto add = [&](int row, const char *caption, const char *edit, const char *combo,
                         QRadioButton *display, const LiveSettings::Place<Criteria> &place) {
        QLineEdit *field = makeLimit(edit, display, place);
        QComboBox *kind =
            m_live.choice(combo, kinds, [place](Settings &all) -> int & { return place(all).type; });
        // activated comes only from the operator's choice, not from filling the box in code, so
        // showSettings() can set the kinds without a grading for each.
        connect(kind, &QComboBox::activated, this, [this] { regrade(); });
        grid->addWidget(widgets::label({}, caption), row, 0);
        grid->addWidget(field, row, 1);
        grid->addWidget(kind, row, 2);
    };
    add(0, "Passing I >=", "CurrentPassingEdit", "cmbPassingCurrent", m_displayCurrent, current);
    add(1, "Passing V >=", "VoltagePassingEdit", "cmbPassingVoltage", m_displayVoltage, voltage);
    m_useAdvanced = widgets::checkBox("UseAdvVerCB", "Use Advanced");
    m_advanced = widgets::button("AdvPassButton", "Advanced", [this] { openAdvanced(); });
    m_advanced->hide();
    // As with the kinds above, clicked answers the operator alone; a setChecked() in code would
    // not open the advanced form.
    connect(m_useAdvanced, &QCheckBox::clicked, this, &VerificationTab::useAdvanced);
    grid->addWidget(m_useAdvanced, 2, 0, 1, 2);
    grid->addWidget(m_advanced, 2, 2);
    return criteria;
}

QWidget *VerificationTab::makeDisplay()
{
    // Each pair needs its own group, since radio buttons under one parent would otherwise exclude
    // each other and leave one of the four checked. Listening to the second button is enough: it
    // toggles whichever way its pair changes, so a change calls chooseDisplay() once.
    for (const auto &[first, second] :
         {std::pair(m_displayCurrent, m_displayVoltage), {m_preCal, m_postCal}}) {
        auto *group = new QButtonGroup(this);
        group->addButton(first);
        group->addButton(second);
        connect(second, &QRadioButton::toggled, this, [this] { chooseDisplay(); });
    }
    m_reportName = widgets::readOnlyField("ReportNameEdit");
    m_reportName->setFocusPolicy(Qt::NoFocus);
    auto *line = new QFrame; // between two choices
    line->setFrameStyle(QFrame::VLine | QFrame::Sunken);
    return widgets::row({widgets::label({}, "Display Mode:"), m_displayCurrent, m_displayVoltage, line,
                         m_preCal, m_postCal, widgets::stretch, widgets::label({}, "Report:"), m_reportName});
}

QWidget *VerificationTab::makeButtons()
{
    // The records come from the grids, not from a new grading, so the reports hold what the last
    // regrade() put on display.
    QPushButton *save = widgets::button("SaveSummaryButton", "&Save Verify Reports", [this] {
        if (const auto saved = saveVerifyReports(session().tester, display(), m_grids->graded()); !saved)
            complain(saved.error());
    });
    save->setToolTip("Save Verify Report tables displayed below to Calibration Reports folder");
    QPushButton *header = widgets::button("HeaderButton", "Rewrite Hdr", [this] {
        if (const auto saved = rewriteConsolidatedHeader(session().tester, session().settings); !saved)
            complain(saved.error());
    });
    QPushButton *certificate = widgets::button("PrintCertificate", "&Create Certificate", [this] {
        TCalReportForm form(session(), this);
        connect(&form, &TCalReportForm::saveWanted, this, &Tab::saveWanted);
        widgets::runModal(form);
    });
    return widgets::row({save, widgets::stretch, header, certificate});
}

VerifyDisplay VerificationTab::display() const
{
    return {.isVoltage = m_displayVoltage->isChecked(),
            .type = m_postCal->isChecked() ? VerifyType::PostCal : VerifyType::PreCal};
}

void VerificationTab::showSettings()
{
    // Done on the first call and not in the constructor, where window() would give the page itself
    // instead of the window around it.
    if (!m_checks) {
        m_checks = std::make_unique<widgets::FieldChecks>(
            *window(), [](const QString &sentence) { complain(sentence); });
        for (const auto &[field, rule] : m_rules)
            m_checks->add(field, rule);
    }
    m_live.show();
    // Both values are copied before a button is touched, because setChecked() can run
    // chooseDisplay(), which writes both settings from the buttons. With voltage and post
    // calibration stored but the other two buttons checked, checking voltage sets showPostCal to
    // false; the copy still holds true, and the next line restores it.
    const bool showsVoltage = settings().displayVoltage, showsPostCal = settings().showPostCal;
    (showsVoltage ? m_displayVoltage : m_displayCurrent)->setChecked(true);
    (showsPostCal ? m_postCal : m_preCal)->setChecked(true);
    // Needed even after the buttons are set, because a button that already had the right state
    // emits nothing.
    regrade();
}

// Judges the stored settings, not the texts in the fields. Returning false keeps the operator on
// the page until the criteria are loosened.
bool VerificationTab::mayLeave()
{
    if (!areTooStrict(settings()))
        return true;
    warn("Criteria exceeds channel reading");
    return false;
}

void VerificationTab::chooseDisplay()
{
    // Both settings are written whichever pair changed, so one handler serves the two groups.
    settings().displayVoltage = m_displayVoltage->isChecked();
    settings().showPostCal = m_postCal->isChecked();
    regrade();
}

void VerificationTab::regrade()
{
    const VerifyDisplay shown = display();
    m_reportName->setText(reportNameOf(shown));
    // The report name above is cheap and is kept right even on a hidden page; grading and saving
    // the log are left until enter().
    if (!isVisible())
        return; // it is done when the page is opened
    auto graded = gradeVerifications(session().tester, settings(), session().advancedVerify,
                                     session().verifyData, shown);
    // The summary is made and saved before the grids get it, since the call to show() moves both
    // it and the graded records away.
    auto summary = summaryOf(shown, session().tester, graded);
    const auto saved = saveSummaryLog(session().tester, shown, summary);
    m_grids->show(shown, std::move(graded), std::move(summary));
    // The complaint waits until the grids are filled, so a log that can't be saved doesn't keep
    // the results from the operator.
    if (!saved)
        complain(saved.error());
}

void VerificationTab::useAdvanced(bool isUsed)
{
    // Stored first, because the grading that follows reads it. Both branches end in a regrade(),
    // the first one through openAdvanced() after the form has closed.
    session().advancedVerify.isUsed = isUsed;
    m_advanced->setVisible(isUsed);
    if (isUsed)
        openAdvanced();
    else
        regrade();
}

void VerificationTab::openAdvanced()
{
    TAdvancedPreCalForm form(session(), this);
    widgets::runModal(form);
    // Regrades however the form was closed, so nothing has to tell whether the sets were changed.
    regrade();
}

} // namespace

Tab *makeVerificationTab(Session &session)
{
    // No parent is given, so the caller has to put the tab into a widget that will own it.
    return new VerificationTab(session);
}

} // namespace calibration
