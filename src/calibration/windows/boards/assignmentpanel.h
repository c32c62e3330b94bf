#pragma once

#include "calibration/core/boards/assignment.h"
#include "calibration/core/session.h"

#include <QGroupBox>

#include <set>

namespace widgets {
class TableModel;
}

namespace calibration {

// The table of the channels' places. What is edited waits for "Save".
class AssignmentPanel : public QGroupBox
{
    Q_OBJECT

public:
    explicit AssignmentPanel(Session &session);

    void LoadChAssign();
    // After a board has got or lost channels.
    void suggest(const Assignment &assignment);
    // The suggestion that still waits for "Save", or else the stored one.
    Assignment present() const;

Q_SIGNALS:
    void saved();

private:
    void SaveAssignBtnClick();
    void examine(const std::set<int> &silentBoards);
    void save();

    Session &m_session;
    Assignment m_assignment;
    Constants m_constants = Constants::StayWithChannel;
    widgets::TableModel *m_model;
};

} // namespace calibration
