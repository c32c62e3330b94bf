#pragma once

#include "controls/common/enums.h"
#include "platform/result.h"

#include <QWidget>

namespace controls {

// A colour has red in its low byte, or is one of the desktop's.
inline constexpr quint32 desktopColor = 0x8000'0000;
inline constexpr quint32 clWindow = desktopColor + 5;
inline constexpr quint32 clBtnFace = desktopColor + 15;

// What all controls have. A control derives from its Qt widget and from this, and says
// CONTROLS_COMMON_MEMBERS to make them its properties and invokable methods.
class CommonMembers
{
public:
    bool Visible() const;
    void SetVisible(bool visible) { m_widget.setVisible(visible); }
    quint32 Color() const { return m_color; }
    void SetColor(quint32 color);
    bool ParentColor() const { return m_parentColor; }
    void SetParentColor(bool follow);
    bool ParentFont() const { return !m_widget.testAttribute(Qt::WA_SetFont); }
    void SetParentFont(bool follow);
    short Cursor() const { return m_cursor; }
    void SetCursor(short number);

    TxBiDiMode BiDiMode() const { return m_biDiMode; }
    void SetBiDiMode(TxBiDiMode mode);
    bool IsRightToLeft() const;
    bool UseRightToLeftReading() const { return IsRightToLeft(); }
    bool UseRightToLeftAlignment() const { return IsRightToLeft() && m_biDiMode == bdRightToLeft; }
    bool UseRightToLeftScrollBar() const { return IsRightToLeft() && m_biDiMode != bdRightToLeftReadingOnly; }
    int DrawTextBiDiModeFlags(int Flags) const;
    int DrawTextBiDiModeFlagsReadingOnly() const;
    TxAlignment GetControlsAlignment() const { return taLeftJustify; }
    void FlipChildren(bool AllLevels);

    bool ClassNameIs(const QString &Name) const;
    bool AlignDisabled() const;
    int VisibleDockClientCount() const { return 0; } // nothing docks into a control
    void InitiateAction() {}                         // no control is tied to an action
    void SetSubComponent(bool IsSubComponent) { SubComponent = IsSubComponent; }

    // Kept for the host; frames, buffering, input methods and dragging are the desktop's business.
    bool DoubleBuffered = false;
    bool Ctl3D = true;
    bool ParentCtl3D = true;
    bool SubComponent = false;
    short DragCursor = -12;
    TxDragMode DragMode = dmManual;
    TxBevelCut BevelInner = bvRaised;
    TxBevelCut BevelOuter = bvLowered;
    TxBevelKind BevelKind = bkNone;
    TxImeMode ImeMode = imDontCare;
    QString ImeName;
    TxHelpType HelpType = htContext;
    QString HelpKeyword;

protected:
    // `color` is clWindow for a field and clBtnFace for the rest. `kind` is what ClassNameIs knows.
    CommonMembers(QWidget &widget, const QString &name, quint32 color, const char *kind = "");
    ~CommonMembers() = default;

    // Also logs the reason: whoever writes through QObject::setProperty gets no result.
    Result<void> refuse(const QString &reason) const;

private:
    QWidget &m_widget;
    const char *m_kind;
    QPalette::ColorRole m_ground;
    quint32 m_color;
    bool m_parentColor;
    short m_cursor = 0;
    TxBiDiMode m_biDiMode = bdLeftToRight;
};

} // namespace controls

// Only moc needs the declarations: it doesn't look into a base class that is no QObject.
// clang-format off
#ifdef Q_MOC_RUN
#define CONTROLS_COMMON_MEMBERS \
    Q_PROPERTY(bool Visible READ Visible WRITE SetVisible) \
    Q_PROPERTY(bool Enabled READ isEnabled WRITE setEnabled) \
    Q_PROPERTY(QFont Font READ font WRITE setFont) \
    Q_PROPERTY(uint Color READ Color WRITE SetColor) \
    Q_PROPERTY(bool ParentColor READ ParentColor WRITE SetParentColor) \
    Q_PROPERTY(bool ParentFont READ ParentFont WRITE SetParentFont) \
    Q_PROPERTY(short Cursor READ Cursor WRITE SetCursor) \
    Q_PROPERTY(controls::TxBiDiMode BiDiMode READ BiDiMode WRITE SetBiDiMode) \
    Q_PROPERTY(bool AlignDisabled READ AlignDisabled) \
    Q_PROPERTY(int VisibleDockClientCount READ VisibleDockClientCount) \
    Q_PROPERTY(bool DoubleBuffered MEMBER DoubleBuffered) \
    Q_PROPERTY(bool Ctl3D MEMBER Ctl3D) \
    Q_PROPERTY(bool ParentCtl3D MEMBER ParentCtl3D) \
    Q_PROPERTY(short DragCursor MEMBER DragCursor) \
    Q_PROPERTY(controls::TxDragMode DragMode MEMBER DragMode) \
    Q_PROPERTY(controls::TxBevelCut BevelInner MEMBER BevelInner) \
    Q_PROPERTY(controls::TxBevelCut BevelOuter MEMBER BevelOuter) \
    Q_PROPERTY(controls::TxBevelKind BevelKind MEMBER BevelKind) \
    Q_PROPERTY(controls::TxImeMode ImeMode MEMBER ImeMode) \
    Q_PROPERTY(QString ImeName MEMBER ImeName) \
    Q_PROPERTY(controls::TxHelpType HelpType MEMBER HelpType) \
    Q_PROPERTY(QString HelpKeyword MEMBER HelpKeyword) \
public: \
    Q_INVOKABLE bool IsRightToLeft() const; \
    Q_INVOKABLE bool UseRightToLeftReading() const; \
    Q_INVOKABLE bool UseRightToLeftAlignment() const; \
    Q_INVOKABLE bool UseRightToLeftScrollBar() const; \
    Q_INVOKABLE int DrawTextBiDiModeFlags(int Flags) const; \
    Q_INVOKABLE int DrawTextBiDiModeFlagsReadingOnly() const; \
    Q_INVOKABLE controls::TxAlignment GetControlsAlignment() const; \
    Q_INVOKABLE void FlipChildren(bool AllLevels); \
    Q_INVOKABLE bool ClassNameIs(const QString &Name) const; \
    Q_INVOKABLE void InitiateAction(); \
    Q_INVOKABLE void SetSubComponent(bool IsSubComponent); \
private:
#else
#define CONTROLS_COMMON_MEMBERS
#endif
// clang-format on
