/*
 * Holds the state that the controls share and applies it to the Qt widget each of them is. Colour
 * and cursor numbers are remembered here because Qt can't give them back in the host's terms,
 * while visibility and the origin of the font are read from widget attributes. Layout direction
 * and text flags both follow from the locale together with the BiDi mode.
 */
#include "controls/common/members.h"

#include "widgets/fields/controls.h"

#include <QApplication>
#include <QLayout>
#include <QLoggingCategory>

#include <map>

namespace controls {
namespace {

Q_LOGGING_CATEGORY(lcControls, "trevik.controls")

enum TextFlag { CentreText = 1, RightAlignText = 2, RightToLeftText = 0x20000 };

// The high bit marks a desktop colour, taken from the application's palette: clWindow gives Base
// and any other gives Window.
QColor shownColor(quint32 color)
{
    if (!(color & desktopColor))
        return widgets::storedColor(color);
    return QApplication::palette().color(color == clWindow ? QPalette::Base : QPalette::Window);
}

void mirrorChildren(QWidget &parent, bool allLevels)
{
    // A layout would undo moved positions, so its direction is flipped instead, and the descent
    // ends there.
    if (parent.layout()) {
        parent.setLayoutDirection(parent.isRightToLeft() ? Qt::LeftToRight : Qt::RightToLeft);
        return;
    }
    for (QWidget *child : parent.findChildren<QWidget *>(Qt::FindDirectChildrenOnly)) {
        // Mirrors the position: in a parent 200 wide, a child 50 wide at x 10 moves to 200 - 50 -
        // 10 = 140. Flipping again restores it.
        child->move(parent.width() - child->width() - child->x(), child->y());
        if (allLevels)
            mirrorChildren(*child, true);
    }
}

} // namespace

// A field colours its Base and starts with its own colour; the rest colour their Window and start
// as followers of the parent. The colour is only recorded, and the palette stays as it is until
// SetColor().
CommonMembers::CommonMembers(QWidget &widget, const QString &name, quint32 color, const char *kind)
    : m_widget(widget),
      m_kind(kind),
      m_ground(color == clWindow ? QPalette::Base : QPalette::Window),
      m_color(color),
      m_parentColor(color != clWindow)
{
    widget.setObjectName(name);
}

bool CommonMembers::Visible() const
{
    // Qt calls a widget hidden until it is first shown, so one that nobody has shown or hidden
    // explicitly counts as visible.
    return !m_widget.isHidden() || !m_widget.testAttribute(Qt::WA_WState_ExplicitShowHide);
}

void CommonMembers::SetColor(quint32 color)
{
    m_color = color;
    m_parentColor = false;
    QPalette palette;
    palette.setColor(m_ground, shownColor(color));
    m_widget.setPalette(palette);
    // Qt fills the Window role only on request.
    m_widget.setAutoFillBackground(m_ground == QPalette::Window);
}

void CommonMembers::SetParentColor(bool follow)
{
    if (follow) {
        // A parent that is no control, or none at all, gives clBtnFace. SetColor() ends the
        // following, so the flag must be set after it.
        const auto *parent = dynamic_cast<const CommonMembers *>(m_widget.parentWidget());
        SetColor(parent ? parent->Color() : clBtnFace);
    }
    m_parentColor = follow;
}

void CommonMembers::SetParentFont(bool follow)
{
    if (follow)
        m_widget.setFont({});
    // ParentFont() reads this attribute, so it must be set even when the font itself doesn't
    // change.
    m_widget.setAttribute(Qt::WA_SetFont, !follow);
}

void CommonMembers::SetCursor(short number)
{
    static const std::map<short, Qt::CursorShape> shapes = {
        {-1, Qt::BlankCursor},     {-2, Qt::ArrowCursor},      {-3, Qt::CrossCursor},
        {-4, Qt::IBeamCursor},     {-6, Qt::SizeBDiagCursor},  {-7, Qt::SizeVerCursor},
        {-8, Qt::SizeFDiagCursor}, {-9, Qt::SizeHorCursor},    {-10, Qt::UpArrowCursor},
        {-11, Qt::WaitCursor},     {-12, Qt::DragMoveCursor},  {-13, Qt::ForbiddenCursor},
        {-14, Qt::SplitHCursor},   {-15, Qt::SplitVCursor},    {-18, Qt::ForbiddenCursor},
        {-19, Qt::BusyCursor},     {-20, Qt::WhatsThisCursor}, {-21, Qt::PointingHandCursor},
        {-22, Qt::SizeAllCursor}};
    m_cursor = number;
    // An unlisted number such as 0 brings back the inherited cursor, but Cursor() still returns
    // it.
    if (shapes.contains(number))
        m_widget.setCursor(shapes.at(number));
    else
        m_widget.unsetCursor();
}

void CommonMembers::SetBiDiMode(TxBiDiMode mode)
{
    m_biDiMode = mode;
    m_widget.setLayoutDirection(UseRightToLeftAlignment() ? Qt::RightToLeft : Qt::LeftToRight);
}

bool CommonMembers::IsRightToLeft() const
{
    return QLocale().textDirection() == Qt::RightToLeft && m_biDiMode != bdLeftToRight;
}

int CommonMembers::DrawTextBiDiModeFlags(int Flags) const
{
    // Swaps left and right but leaves centred text alone: 0 becomes 2, 2 becomes 0 and 1 stays 1.
    // The reading flag is then added, so 0 ends as 0x20002.
    if (UseRightToLeftAlignment() && (Flags & RightAlignText || !(Flags & CentreText)))
        Flags ^= RightAlignText;
    return Flags | DrawTextBiDiModeFlagsReadingOnly();
}

int CommonMembers::DrawTextBiDiModeFlagsReadingOnly() const
{
    return UseRightToLeftReading() ? RightToLeftText : 0;
}

void CommonMembers::FlipChildren(bool AllLevels)
{
    mirrorChildren(m_widget, AllLevels);
}

bool CommonMembers::ClassNameIs(const QString &Name) const
{
    // An empty name matches no control, whatever its kind.
    return !Name.isEmpty() && Name.compare(QLatin1String(m_kind), Qt::CaseInsensitive) == 0;
}

bool CommonMembers::AlignDisabled() const
{
    // A widget without a layout answers false.
    return m_widget.layout() && !m_widget.layout()->isEnabled();
}

Result<void> CommonMembers::refuse(const QString &reason) const
{
    qCWarning(lcControls).noquote() << m_widget.objectName() + ":" << reason;
    return failure(reason);
}

} // namespace controls
