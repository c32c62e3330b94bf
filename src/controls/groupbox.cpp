/*
 * Builds a captioned frame that reports clicks and double clicks through an InputRelay, which sees
 * the mouse before the frame does.
 */
#include "controls/groupbox.h"

#include "controls/common/relay.h"

#include <QMouseEvent>
#include <QVBoxLayout>

namespace controls {

GroupBoxX::GroupBoxX(const QString &name, QWidget *parent)
    : QGroupBox(parent), CommonMembers(*this, name, clBtnFace)
{
    new InputRelay(this,
                   {.click = [this] { Q_EMIT OnClick(); }, .doubleClick = [this] { Q_EMIT OnDblClick(); }});
}

GroupBoxX::GroupBoxX(const QString &name, const QString &caption, QWidget *content) : GroupBoxX(name)
{
    setTitle(caption);
    // Qt refuses a second layout, so without content the place stays free for the host's.
    if (content)
        (new QVBoxLayout(this))->addWidget(content);
}

void GroupBoxX::mousePressEvent(QMouseEvent *event)
{
    event->accept(); // or the frame around this one would be clicked too
}

} // namespace controls
