/*
 * Puts a frame around one content widget and turns Qt's events into the signals of a small form.
 * Clicks and keys come through input relays, creation and painting through event(), and activation
 * through the application's focus changes. The destructor cuts the focus connection before it
 * reports the end, so no activation signal can follow OnDestroy.
 */
#include "controls/common/formcontrol.h"

#include "controls/common/relay.h"

#include <QApplication>
#include <QVBoxLayout>

namespace controls {

FormControl::FormControl(const QString &name, const QString &caption, QWidget *content, QWidget *parent)
    : QFrame(parent), CommonMembers(*this, name, clBtnFace)
{
    setWindowTitle(caption);
    // Lets a surrounding layout stretch the control just as it would the content.
    setSizePolicy(content->sizePolicy());
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(content);

    new InputRelay(this, {.click = [this] { Q_EMIT OnClick(); },
                          .doubleClick = [this] { Q_EMIT OnDblClick(); },
                          .keyPress =
                              [this](short &key) {
                                  // Leaves out keys meant for a focused child; the content's relay
                                  // below reports its keys, and only under KeyPreview.
                                  if (focusWidget() == this || !focusWidget())
                                      Q_EMIT OnKeyPress(key);
                              }});
    new InputRelay(content, {.keyPress = [this](short &key) {
                       if (KeyPreview)
                           Q_EMIT OnKeyPress(key);
                   }});
    m_focusChanges = connect(qApp, &QApplication::focusChanged, this,
                             [this](QWidget *, QWidget *now) { followFocus(now); });
}

FormControl::~FormControl()
{
    disconnect(m_focusChanges); // ~QWidget gives up the focus
    Q_EMIT OnDestroy();
}

bool FormControl::AutoSize() const
{
    // The layout's constraint is the only record of this setting.
    return layout()->sizeConstraint() == QLayout::SetFixedSize;
}

void FormControl::SetAutoSize(bool automatic)
{
    layout()->setSizeConstraint(automatic ? QLayout::SetFixedSize : QLayout::SetMinAndMaxSize);
}

void FormControl::SetAxBorderStyle(TxActiveFormBorderStyle style)
{
    m_border = style;
    setFrameShape(style == afbNone ? NoFrame : style == afbSingle ? Box : Panel);
    setFrameShadow(style == afbSunken ? Sunken : style == afbRaised ? Raised : Plain);
}

bool FormControl::event(QEvent *event)
{
    // Both signals go out before QFrame handles the event, so OnPaint precedes the drawing of the
    // frame.
    if (event->type() == QEvent::Polish)
        Q_EMIT OnCreate();
    else if (event->type() == QEvent::Paint)
        Q_EMIT OnPaint();
    return QFrame::event(event);
}

void FormControl::followFocus(const QWidget *focused)
{
    // No focus at all counts as inactive. Focus moving between widgets inside the control leaves
    // the state unchanged and sends nothing.
    const bool active = focused == this || isAncestorOf(focused);
    if (std::exchange(m_active, active) == active)
        return;
    if (active)
        Q_EMIT OnActivate();
    else
        Q_EMIT OnDeactivate();
}

} // namespace controls
