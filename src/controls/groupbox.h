#pragma once

#include "controls/common/members.h"

#include <QGroupBox>

namespace controls {

// A captioned frame around the host's own controls.
class GroupBoxX : public QGroupBox, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(QString Caption READ title WRITE setTitle)
    Q_PROPERTY(bool ParentBackground READ ParentBackground WRITE SetParentBackground)
    Q_PROPERTY(bool DockSite MEMBER DockSite)

public:
    explicit GroupBoxX(const QString &name, QWidget *parent = nullptr);
    // Filled by `content`. Without one, the host gives it a layout.
    GroupBoxX(const QString &name, const QString &caption, QWidget *content = nullptr);

    bool ParentBackground() const { return !autoFillBackground(); }
    void SetParentBackground(bool parents) { setAutoFillBackground(!parents); }

    bool DockSite = false; // kept for the host

Q_SIGNALS:
    void OnClick();
    void OnDblClick();

protected:
    void mousePressEvent(QMouseEvent *event) override;
};

} // namespace controls
