#pragma once

#include "memshare/memshare.h"

#include <QTimer>
#include <QWidget>

#include <map>

class QLabel;

namespace screen {

// The channels as the tester publishes them. Without a tester on this PC there are none.
class Tester
{
public:
    Tester();
    ~Tester() { memshare::CloseMemShare(&m_handle); }
    Q_DISABLE_COPY_MOVE(Tester)

    const QString &systemId() const { return m_systemId; }
    std::vector<quint8> states() const;

private:
    QString m_systemId;
    int m_channels = 0;
    bool m_isOpen = false;
    memshare::TMemShareData m_handle{};
};

// Covers the screen, and closes when somebody touches keyboard or mouse.
class StatusScreen : public QWidget
{
    Q_OBJECT

public:
    StatusScreen();

protected:
    void keyPressEvent(QKeyEvent *) override { close(); }
    void mousePressEvent(QMouseEvent *) override { close(); }
    void wheelEvent(QWheelEvent *) override { close(); }
    void mouseMoveEvent(QMouseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void makePanel();
    void tick();
    void countChannels();
    void movePanel();

    const Tester m_tester;
    const QPoint m_initialMouse;
    QTimer m_timer;
    int m_ticks = 0;
    QWidget *m_panel;
    QLabel *m_systemId, *m_clock;
    std::map<QString, QLabel *> m_counts;
};

} // namespace screen
