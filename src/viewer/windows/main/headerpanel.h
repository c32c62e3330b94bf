#pragma once

#include "viewer/core/store.h"

#include <QFrame>

class QGridLayout;
class QLabel;

namespace viewer {

// Who and what was tested, above the grid.
class HeaderPanel : public QFrame
{
    Q_OBJECT

public:
    HeaderPanel();

    void setTexts(const HeaderTexts &texts);
    void setStatusLine(const QString &text);
    void setSmbHeader(const QString &text); // an empty one takes no room

Q_SIGNALS:
    void detailsAsked();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLabel *addCaption(const QString &name, const QString &caption, int row, int column);
    QLabel *addValue(const QString &name, int row, int column, int columns);

    QGridLayout *m_layout;
    std::vector<std::pair<QLabel *, QString HeaderTexts::*>> m_values;
    QLabel *StatusLabel, *m_smbCaption, *SMBLabel;
};

} // namespace viewer
