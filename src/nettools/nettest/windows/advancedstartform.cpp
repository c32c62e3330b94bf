#include "nettools/nettest/windows/advancedstartform.h"

#include "nettools/nettest/protocol/requests.h"
#include "nettools/nettest/windows/prompts.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "records/remote/commands.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"

namespace nettest {
namespace {

using namespace widgets;

constexpr int unchanged = -1, mostCycles = 65565;

} // namespace

TAdvancedStartForm::TAdvancedStartForm(int channel, QWidget *parent)
    : Dialog("AdvancedStartForm", "Advanced Start", parent), m_channel(channel)
{
    add(row({column({testFields(), stretch}), column({stateFields(), stretch})}));
    for (QLineEdit *field : {ProcEdit, ArchivedTestName}) {
        field->setPlaceholderText("Click to choose");
        field->installEventFilter(this);
    }
    addOkCancel([this] {
        return platform::orComplain(
            checkFileName(ProcEdit->text(), sizeof(TRestartData::ProcName)).and_then([this] {
                return checkFileName(ArchivedTestName->text(), sizeof(TRestartData::ArchivedTestName));
            }));
    });
    findChild<QPushButton *>("OKBtn")->setText("Start");
}

QWidget *TAdvancedStartForm::testFields()
{
    auto *form = new Form;
    form->add("Test channel", readOnlyField("ChannelEdit", QString::number(m_channel + 1)));
    TestNameEdit = form->add("Test Name", textField("TestNameEdit", "Random"));
    TestNameEdit->setMinimumWidth(
        fontMetrics().horizontalAdvance(QString(sizeof(TRestartData::TestName), u'0')));
    ProcEdit = form->add("Procedure", textField("ProcEdit"));
    CommentEdit = form->add("Comment", textField("CommentEdit"));
    CRateEdit = form->add("C-Rate", new NumberField("CRateEdit", {}, 1));
    EVChamberSE = form->add("EV Chamber", spinBox("EVChamberSE", 1, 10, 1));
    ArchivedTestName = form->add("Archived Test Name", readOnlyField("ArchivedTestName"));
    Option0CB = form->add({}, checkBox("Option0CB", "Append to Archived test"));
    Option1CB = form->add({}, checkBox("Option1CB", "Use procedure from archived test"));
    Option2CB = form->add({}, checkBox("Option2CB", "Add shelf time"));
    RemoveDPSE = form->add("Remove last data points", spinBox("RemoveDPSE", 0, 20, 0));
    return form;
}

QWidget *TAdvancedStartForm::stateFields()
{
    auto *form = new Form;
    TestTimeEdit = form->add("Test time (seconds)", new NumberField("TestTimeEdit", {}, unchanged));
    StepTimeEdit = form->add("Step time (seconds)", new NumberField("StepTimeEdit", {}, unchanged));
    CapacityEdit = form->add("Capacity (A)", new NumberField("CapacityEdit", {}, unchanged));
    EnergyEdit = form->add("Energy (Wh)", new NumberField("EnergyEdit", {}, unchanged));
    TestStepSE = form->add("Test Step", spinBox("TestStepSE", unchanged, 127, unchanged));
    CycleSE = form->add("Cycle", spinBox("CycleSE", unchanged, mostCycles, unchanged));
    for (int number = 1; QSpinBox * &loop : LoopSE) {
        loop = spinBox(QString("Loop%1SE").arg(number), unchanged, mostCycles, unchanged);
        form->add(QString("Loop %1").arg(number++), loop);
    }
    return form;
}

bool TAdvancedStartForm::eventFilter(QObject *field, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonRelease)
        QTimer::singleShot(0, this, [=, this] { chooseFor(static_cast<QLineEdit *>(field)); });
    return false;
}

void TAdvancedStartForm::chooseFor(QLineEdit *field)
{
    if (const auto chosen =
            field == ProcEdit ? chooseProcedure(this) : chooseFileToOpen(this, {"Archived test"}))
        field->setText(platform::fileNameOf(*chosen));
}

QByteArray TAdvancedStartForm::restartRequest() const
{
    const auto valueOf = [](const QLineEdit *field, float otherwise = unchanged) {
        return typedSingle(field->text()).value_or(otherwise);
    };
    const auto bit = [](const QCheckBox *box, u8 option) { return box->isChecked() ? option : 0; };
    TRestartData data{.StartDataType = StartForm::Selection,
                      .StartDataVersion = 1,
                      .Crate = valueOf(CRateEdit, 1),
                      .ChamberNum = u8(EVChamberSE->value()),
                      .Options =
                          u8(bit(Option0CB, restartAppends) | bit(Option1CB, restartUsesArchivedProcedure)
                             | bit(Option2CB, restartAddsShelfTime)),
                      .RemoveLastDataRecords = u8(RemoveDPSE->value()),
                      .TestTime = valueOf(TestTimeEdit),
                      .StepTime = valueOf(StepTimeEdit),
                      .TestStep = i16(TestStepSE->value()),
                      .Cycle = CycleSE->value(),
                      .RemainingLoop1 = i16(LoopSE[0]->value()),
                      .RemainingLoop2 = i16(LoopSE[1]->value()),
                      .RemainingLoop3 = i16(LoopSE[2]->value()),
                      .RemainingLoop4 = i16(LoopSE[3]->value()),
                      .Capacity = valueOf(CapacityEdit),
                      .Energy = valueOf(EnergyEdit)};
    setText(data.TestName, TestNameEdit->text());
    setFileName(data.ProcName, ProcEdit->text());
    setText(data.Comment, CommentEdit->text());
    setFileName(data.ArchivedTestName, ArchivedTestName->text());
    return request(Request::Restart, m_channel, platform::bytesOf(data));
}

} // namespace nettest
