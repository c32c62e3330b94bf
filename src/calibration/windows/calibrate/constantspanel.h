#pragma once

#include "calibration/core/session.h"
#include "widgets/views/table.h"

namespace calibration {

// The shown channel's slopes and offsets, those in force beside new ones.
class ConstantsPanel : public QWidget
{
    Q_OBJECT

public:
    explicit ConstantsPanel(Session &session);

    void showChannel();

private:
    std::vector<Target> targets() const;
    void editByHand(const char *title, const Target &target);

    Session &m_session;
    std::vector<Target> m_rows;
    widgets::TableModel *m_model;
    Sequence m_steps; // that store what was typed
};

} // namespace calibration
