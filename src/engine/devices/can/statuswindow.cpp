#include "engine/devices/can/statuswindow.h"

#include "engine/base/state/arrays.h"
#include "engine/devices/can/canlink.h"
#include "engine/devices/can/profiles.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/coloredlog.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QSplitter>
#include <QTableView>
#include <QTimer>

namespace engine::devices {
namespace {

using formats::TCANDataReq;
using widgets::Cell;
using widgets::Column;

constexpr int refreshMs = 500;
constexpr QColor navy(0, 0, 128), purple(128, 0, 128), darkGreen(0, 100, 0), red(255, 0, 0),
    cream(255, 251, 240);

Column centred(const QString &title, const QString &widest, std::function<Cell(int)> cell)
{
    return {.title = title, .cell = std::move(cell), .alignment = Qt::AlignHCenter, .widest = widest};
}

QTableView *stripedGrid(const QString &name, widgets::TableModel *model)
{
    QTableView *grid = widgets::tableView(name, model);
    grid->setAlternatingRowColors(true);
    grid->horizontalHeader()->setStretchLastSection(true);
    return grid;
}

void keepRefreshed(QWidget *window, const std::function<void()> &refresh)
{
    auto *timer = new QTimer(window);
    timer->callOnTimeout(refresh);
    timer->start(refreshMs);
    refresh();
}

class TCANMsgForm : public widgets::Dialog
{
public:
    TCANMsgForm() : Dialog("CANMsgForm", "CAN Message(s)")
    {
        widgets::setColors(*CANMemo, Qt::black, cream);
        CANMemo->setMinimumWidth(CANMemo->fontMetrics().averageCharWidth() * 76);
        addButton("ClrBtn", "Clear", [this] {
            clearCanMessages();
            CANMemo->clear();
        });
        connect(this, &QDialog::finished, [] {
            if (canMessages().empty() && canGateways())
                canGateways()->announceOfflineAgain();
        });
        keepRefreshed(this, [this] { showNewLines(); });
    }

private:
    void showNewLines()
    {
        for (const auto &[number, time, entry] : canMessages()) {
            if (number <= m_lastShown)
                continue;
            m_lastShown = number;
            if (entry.isError)
                CANMemo->addLine({{">>> "}, {entry.text, red}});
            else
                CANMemo->addLine({{">>> "},
                                  {platform::timeText(platform::timeOf(time)) + ": ", purple},
                                  {entry.text, darkGreen}});
        }
    }

    widgets::ColoredLog *CANMemo = add(new widgets::ColoredLog("CANMemo"), 1);
    qint64 m_lastShown = 0;
};

QString loadText(const CanGateways::Load &load)
{
    const QString queue =
        load.isIdle ? "Idle" : QString::asprintf("%.2d, %d", load.batch, CanGateways::batchSize);
    return QString("Queue: %1 | Load: %2%").arg(queue).arg(load.percent);
}

} // namespace

TTvkCANForm::TTvkCANForm() : Dialog("TvkCANForm", "CAN Status")
{
    auto *splitter = add(new QSplitter(Qt::Vertical), 1);
    splitter->addWidget(widgets::group(" Raw readings ", makeRawGrid()));
    splitter->addWidget(widgets::group(" Details ", makeDetails()));

    QLbl = widgets::label("QLbl");
    widgets::setColors(*QLbl, navy);
    QPushButton *RefreshBtn = widgets::button("RefreshBtn", "Refresh", [this] {
        forgetCanFrames();
        refresh();
    });
    MsgBtn = widgets::button("MsgBtn", "Show Messages",
                             [this] { m_messages.open([] { return new TCANMsgForm; }); });
    add(widgets::row({QLbl, widgets::stretch, RefreshBtn, MsgBtn}));

    resize(fontMetrics().averageCharWidth() * 130, fontMetrics().height() * 38);
    forgetCanFrames();
    keepRefreshed(this, [this] { refresh(); });
}

QWidget *TTvkCANForm::makeRawGrid()
{
    const auto rowAt = [this](int row) -> const RawRow & { return m_rows[std::size_t(row)]; };
    std::vector<Column> columns = {
        centred("Pos", "00, 192.168.127.240",
                [=](int row) {
                    const int position = rowAt(row).position;
                    return QString("%1, %2").arg(position + 1).arg(canGateways()->settings(position).IP);
                }),
        centred("ID", "536870911", [=](int row) { return QString::number(rowAt(row).frame.ID); }),
        centred("DL", "8", [=](int row) { return QString::number(rowAt(row).frame.DL); }),
        centred("T (ms)", "65535", [=](int row) { return Cell(rowAt(row).period, navy); }),
    };
    for (std::size_t byte = 0; byte < sizeof(formats::CanData); ++byte) {
        columns.push_back(centred(QString("B%1").arg(byte), "0xDD", [=](int row) {
            return QString::asprintf("0x%02X", rowAt(row).frame.Data[byte]);
        }));
    }
    m_raw = new widgets::TableModel(columns);
    return stripedGrid("SGrid", m_raw);
}

QWidget *TTvkCANForm::makeDetails()
{
    auto *form = new widgets::Form;
    CANPosSE = form->add("CAN position", widgets::spinBox("CANPosSE", 1, canGateways()->count(), 1));
    CANPosSE->setEnabled(canGateways()->count() > 1);
    ProfEdit = form->add("Profile", widgets::readOnlyField("ProfEdit"));
    CommentEdit = form->add("Description", widgets::readOnlyField("CommentEdit"));

    const auto at = [this](int row) -> const TCANDataReq & {
        return base::arrays().canPositions[chosenPosition()].DataReq[std::size_t(row)];
    };
    m_details = new widgets::TableModel({
        centred("ID", "536870911", [=](int row) { return QString::number(at(row).ID); }),
        centred("Signal", "Max_Charge_Current", [=](int row) { return at(row).Name; }),
        centred("ByteNum", {}, [=](int row) { return QString::number(at(row).ByteNum); }),
        centred("Bits", {}, [=](int row) { return Cell(QString::number(at(row).Bits), navy); }),
        centred("Bit0", {}, [=](int row) { return QString::number(at(row).Bit0); }),
        centred("Calculate", "0.500 *X - 40.000", [=](int row) { return at(row).Calculate.text(); }),
        centred("Comment", "State of charge, %", [=](int row) { return at(row).Comment; }),
        centred("Value", "-00000.000",
                [this](int row) {
                    return platform::formatFixed(GetCANDataReqValue(chosenPosition(), row).value_or(0), 3);
                }),
    });
    return widgets::column({form, stripedGrid("DetGrid", m_details)});
}

int TTvkCANForm::chosenPosition() const
{
    return CANPosSE->value() - 1;
}

void TTvkCANForm::refresh()
{
    if (!canGateways())
        return;
    RefreshCANRawGrid();
    refreshDetails();
    QLbl->setText(loadText(canGateways()->load()));
    MsgBtn->setEnabled(!canMessages().empty());
}

void TTvkCANForm::RefreshCANRawGrid()
{
    const std::vector<RawRow> before = std::exchange(m_rows, {});
    for (int position = 0; position < canGateways()->count(); ++position) {
        for (const TCANRegData &frame : canFramesOf(position)->frames()) {
            const std::size_t row = m_rows.size();
            QString period =
                row < before.size() && before[row].frame.ID == frame.ID ? before[row].period : QString();
            if (frame.Filtered || !frame.IsActive(platform::tick64()))
                period = frame.Filtered ? "F" : "-";
            else if (frame.Rate > 0)
                period = QString::number(frame.Rate);
            m_rows.push_back({position, frame, period});
        }
    }
    m_raw->refresh(int(m_rows.size()));
}

void TTvkCANForm::refreshDetails()
{
    const base::TCANSetStat &profile = base::arrays().canPositions[chosenPosition()];
    const auto show = [](QLineEdit *field, const QString &text) {
        if (field->text() != text)
            field->setText(text);
    };
    show(ProfEdit, platform::trim(profile.ProfileName));
    show(CommentEdit, profile.Comment);
    m_details->refresh(int(profile.DataReq.size()));
}

} // namespace engine::devices
