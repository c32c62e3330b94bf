#include "engine/customer/pelmar/startform.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/customer/places.h"
#include "engine/dialogs/starts/channelstart.h"
#include "engine/dialogs/starts/procedurelist.h"
#include "engine/start/files/channelfiles.h"
#include "formats/procedure/reader.h"
#include "formats/procedurename.h"
#include "formats/storedtexts.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QTableView>

namespace engine::customer {

using namespace widgets;

TPelmarStartForm::TPelmarStartForm(int ChannelToStart, QString &LastProcedure, QWidget *parent)
    : Dialog("TPelmarStartForm", QString("Start channel %1").arg(base::shownNumber(ChannelToStart)), parent),
      m_channel(ChannelToStart),
      m_lastProcedure(LastProcedure)
{
    setWindowFlag(Qt::WindowStaysOnTopHint);
    auto *form = new Form;
    m_procedure = form->add("Selected procedure", readOnlyField("ProcEdit"));
    m_serial = form->add("Serial &number", textField("SerialEdit"));
    m_comment = form->add("C&omment", textField("CommentEdit"));

    const QStringList files = dialogs::procedureFiles();
    QTableView *grid = add(dialogs::procedureGrid(files, formats::ReadProcDescFast, m_procedure), 1);
    add(form);
    // The list would take a scanned number for a search by letters, also behind a click beside its rows.
    grid->setFocusPolicy(Qt::TabFocus);
    connect(grid, &QTableView::clicked, m_serial, [this] { m_serial->setFocus(); });
    if (const qsizetype last = files.indexOf(LastProcedure); last >= 0) {
        grid->setCurrentIndex(grid->model()->index(int(last), 0));
        m_procedure->setText(LastProcedure);
    }
    const auto start = [this] {
        if (base::guarded(Place::PelmarClick, false, [this] { return StartTestPelmar(); }))
            accept();
    };
    addButton("StartBtn", "&Start", start, QDialogButtonBox::AcceptRole);
    setEscapeButton(addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    m_serial->setFocus();
}

bool TPelmarStartForm::StartTestPelmar()
{
    constexpr qsizetype longestSerial = 25;
    const QString procedure = m_procedure->text();
    if (procedure.isEmpty() || !platform::fileExists(start::inProcedureFolder(procedure))) {
        base::ShowSafeMessage("You must select a procedure.");
        return false;
    }
    if (const Result<void> named = formats::checkOuterBlanks(procedure); !named) {
        base::ShowSafeMessage(named.error());
        return false;
    }
    const QString serial = platform::trim(m_serial->text());
    if (serial.isEmpty() || serial.size() > longestSerial) {
        base::ShowSafeMessage("You must enter a valid test name.");
        m_serial->setFocus();
        m_serial->selectAll();
        return false;
    }
    if (const Result<void> comment = formats::checkComment(m_comment->text()); !comment) {
        base::ShowSafeMessage(comment.error());
        m_comment->setFocus();
        return false;
    }
    m_lastProcedure = procedure;
    dialogs::startOneChannel(
        m_channel,
        {.TestComment = m_comment->text(), .PName = procedure, .TName = serial, .hasStartPage = false});
    return true;
}

} // namespace engine::customer
