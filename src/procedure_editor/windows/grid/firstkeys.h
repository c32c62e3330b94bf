#pragma once

#include <QKeyEvent>
#include <QPointer>

#include <memory>

class QWindow;

namespace editor {

// What is typed over a cell until its dialog has the focus. It belongs to the field in which the dialog
// begins, in place of its text.
class FirstKeys final : public QObject
{
public:
    FirstKeys(const QKeyEvent &first, const QWidget &typedIn);
    ~FirstKeys() override { end(); }

    bool eventFilter(QObject *receiver, QEvent *event) override;

private:
    void begin();
    void end();

    const std::unique_ptr<QKeyEvent> m_first;
    QWindow *const m_below;
    QPointer<QWidget> m_dialog; // until it has the focus
};

} // namespace editor
