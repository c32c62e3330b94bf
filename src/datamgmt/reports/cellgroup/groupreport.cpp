/*
 * Puts the group report into the report dialog as an options panel with two ways into the same
 * modal form. Printing prepares the form from the dialog's chosen files, browsing from a
 * previously saved settings file, and in both cases the form runs only if that preparation
 * succeeds.
 */
#include "datamgmt/reports/cellgroup/groupreport.h"

#include "datamgmt/reports/cellgroup/groupform.h"
#include "widgets/fields/controls.h"

#include <QVBoxLayout>

namespace datamgmt {
namespace {

constexpr int mostFiles = 255;

class GroupReportPart : public ReportPart
{
public:
    explicit GroupReportPart(Shell &shell) : ReportPart(shell)
    {
        m_usesMass =
            widgets::checkBox("FilePAMassBox", "Load \"Positive Active Mass (g)\" from data file(s)");
        m_usesMass->setToolTip("When checked, uses positve active mass provide at the time of testing");
        auto *open = widgets::row({widgets::label("Label2", "Open a previously saved \".009\" report file"),
                                   widgets::button("OpenBtn", "Browse", [this] { OpenBtnClick(); }),
                                   widgets::stretch});
        auto *content = new QVBoxLayout(this);
        content->setContentsMargins({});
        content->addWidget(widgets::group("Options", widgets::column({open, m_usesMass})));
        content->addStretch();
    }

    // The form lives only for this call and is told the state of the check box when it is
    // constructed, so the box must be set before printing. The bool is not used here.
    void print(bool, QWidget *parent) override
    {
        TKVELReport009 form(shell(), m_usesMass->isChecked(), parent);
        if (form.InitReport(files()))
            runModal(form);
    }

private:
    void OpenBtnClick()
    {
        TKVELReport009 form(shell(), m_usesMass->isChecked(), window());
        if (form.openSettings())
            runModal(form);
    }

    QCheckBox *m_usesMass;
};

} // namespace

ReportKind groupReport()
{
    return {"KVEL Report 009", mostFiles, [](Shell &shell) { return new GroupReportPart(shell); }};
}

} // namespace datamgmt
