#pragma once

#include "controls/common/members.h"

#include <QFrame>

namespace controls {

// A control that is a small form of its own, around one other widget.
class FormControl : public QFrame, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(QString Caption READ windowTitle WRITE setWindowTitle)
    Q_PROPERTY(bool Active READ Active)
    Q_PROPERTY(bool AutoSize READ AutoSize WRITE SetAutoSize)
    Q_PROPERTY(controls::TxActiveFormBorderStyle AxBorderStyle READ AxBorderStyle WRITE SetAxBorderStyle)
    Q_PROPERTY(bool KeyPreview MEMBER KeyPreview)
    Q_PROPERTY(bool AutoScroll MEMBER AutoScroll)
    Q_PROPERTY(int PixelsPerInch MEMBER PixelsPerInch)
    Q_PROPERTY(controls::TxPrintScale PrintScale MEMBER PrintScale)
    Q_PROPERTY(bool Scaled MEMBER Scaled)
    Q_PROPERTY(bool DropTarget MEMBER DropTarget)
    Q_PROPERTY(QString HelpFile MEMBER HelpFile)
    Q_PROPERTY(bool ScreenSnap MEMBER ScreenSnap)
    Q_PROPERTY(int SnapBuffer MEMBER SnapBuffer)

public:
    ~FormControl() override;

    bool Active() const { return m_active; }
    bool AutoSize() const;
    void SetAutoSize(bool automatic);
    TxActiveFormBorderStyle AxBorderStyle() const { return m_border; }
    void SetAxBorderStyle(TxActiveFormBorderStyle style);

    bool KeyPreview = false; // OnKeyPress also for the keys typed into the content

    // Kept for the host; the layout makes the content fit at any size and scale.
    bool AutoScroll = false;
    int PixelsPerInch = 96;
    TxPrintScale PrintScale = poProportional;
    bool Scaled = true;
    bool DropTarget = false;
    QString HelpFile;
    bool ScreenSnap = false;
    int SnapBuffer = 10;

Q_SIGNALS:
    void OnActivate();
    void OnClick();
    void OnCreate(); // before it is first shown, when the host has connected
    void OnDblClick();
    void OnDestroy();
    void OnDeactivate();
    void OnKeyPress(short &Key);
    void OnPaint();

protected:
    FormControl(const QString &name, const QString &caption, QWidget *content, QWidget *parent);

    bool event(QEvent *event) override;

private:
    void followFocus(const QWidget *focused);

    TxActiveFormBorderStyle m_border = afbNone;
    bool m_active = false;
    QMetaObject::Connection m_focusChanges;
};

} // namespace controls
