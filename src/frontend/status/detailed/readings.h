#pragma once

#include "records/numbers.h"
#include "records/screens.h"

#include <QStringList>
#include <QWidget>

namespace widgets {
class TableModel;
}

namespace frontend {

// The engine's texts for a channel, in the units that the operator has chosen.
struct DetailedTexts {
    struct AuxInput {
        int AbsAuxPos = 0;
        QString text;
    };

    static DetailedTexts of(int channel);

    QString at(records::DetailedText place) const { return texts.value(int(place)); }

    QStringList texts; // a records::DetailedText each
    records::Color textColor = 0, backColor = 0;
    std::vector<AuxInput> auxInputs;
};

// The present values, the loop counters and the auxiliary inputs.
class Readings : public QWidget
{
    Q_OBJECT

public:
    Readings();

    void showTexts(const DetailedTexts &texts);

private:
    QWidget *makeReadingGrid();
    QWidget *makeLoopGrid();
    QWidget *makeAuxGrid();

    DetailedTexts m_shown;
    widgets::TableModel *m_readings = nullptr;
    widgets::TableModel *m_loops = nullptr;
    widgets::TableModel *m_auxInputs = nullptr;
};

} // namespace frontend
