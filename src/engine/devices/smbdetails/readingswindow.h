/*
 * Declares the frame shared by the readings windows. The base owns the widgets, the choice of
 * place and the timing, and a derived class supplies the contents through four pure virtual
 * functions. Places and channels count from 0 in the code, and the boxes show them in their own
 * numbering.
 */
#pragma once

#include "engine/devices/smbsetup/draft.h"
#include "engine/devices/smbsetup/place.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

class QTabWidget;

namespace engine::devices::smb {

// Finished texts for one row of a grid; the colour of the status cell follows from its text.
struct FieldReading {
    QString designator, device, registerNumber, data, status;
};

struct PositionSummary {
    // Empty if no channel is assigned to the place.
    std::optional<int> channel;
    widgets::Cell status;
    std::optional<int> progress; // while its module is being programmed
    QString lastData, lastHeader;
};

// "Smart Battery Readings" of any generation: the fields of one position, and the state of all positions.
// A derived window ends its constructor with SelectPosition().
class ReadingsWindow : public widgets::Dialog
{
protected:
    // The model's cells read the rows by index, so change them through show(), which also tells
    // the model their number.
    struct FieldGrid {
        std::vector<FieldReading> rows;
        widgets::TableModel *model = nullptr;
        QWidget *frame = nullptr;

        void show(std::vector<FieldReading> shown);
    };

    ReadingsWindow(const QString &name, int boards);

    static QLineEdit *reading(const QString &name, const QString &hint = {});
    static std::optional<int> firstChannelOn(Place place);
    // The board is -1 while the board box is at 0.
    Place place() const;
    bool isOnPositionPage() const;
    void SelectPosition(int channel);
    void showBoards();
    void showBusType(int busType); // decides on buttons and header

    // Runs every second and after each change of place or page, so it has to cope with a place
    // that has no board.
    virtual void refresh() = 0;
    virtual PositionSummary summaryOf(Place place) const = 0;
    virtual void getHeader() = 0;
    virtual void refreshScanList() = 0;

    widgets::Form *m_client = nullptr;
    QLineEdit *LastUpdateEdit = nullptr, *LastHdrEdit = nullptr, *ClientStatEdit = nullptr,
              *BusVEdit = nullptr;
    FieldGrid m_header, m_data;
    QPushButton *GetHeaderBtn = nullptr, *RefreshBtn = nullptr;

private:
    QWidget *makePositionPage();
    QWidget *makeReadings();
    QWidget *makeBoardsPage();
    static QWidget *makeGrid(const QString &name, const QString &title, FieldGrid &grid);
    void followPlace();

    int m_boardCount;
    QTabWidget *m_pages = nullptr;
    QSpinBox *ChanSpinEdit = nullptr, *SBbrdSpinEdit = nullptr, *SBposSpinEdit = nullptr;
    widgets::Form *m_times = nullptr;
    // One for each row of the boards table, and out of date while the other page is shown.
    std::vector<PositionSummary> m_summaries;
    widgets::TableModel *m_boards = nullptr;
};

} // namespace engine::devices::smb
