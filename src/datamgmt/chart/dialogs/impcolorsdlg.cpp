/*
 * Shows a table with one row per spectrum and lets the user pick a colour by clicking a row. The
 * model works on its own copy of the colours, where row 0 is the curve's own CurveColor and row i
 * + 1 belongs to parts[i]. Clicks and the copy button change that copy and signal the view. The
 * curve is written in the OK handler, so it must outlive the dialog and keep its number of parts
 * meanwhile.
 */
#include "datamgmt/chart/dialogs/impcolorsdlg.h"

#include "widgets/fields/colorbutton.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

namespace datamgmt {

class TImpColorsDlg::Model : public QAbstractTableModel
{
public:
    explicit Model(const TCurveSettings &curve) : colors{curve.CurveColor}
    {
        for (const TCurvePart &part : curve.parts)
            colors.push_back(part.CurveColor);
    }

    int rowCount(const QModelIndex &parent) const override
    {
        return parent.isValid() ? 0 : int(colors.size());
    }
    int columnCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : 2; }
    QVariant data(const QModelIndex &index, int role) const override
    {
        const TColor color = colors[size_t(index.row())];
        const bool isColor = index.column() == 1;
        const QColor ground = printing::toQColor(color);
        if (role == Qt::DisplayRole)
            return isColor ? QString::number(color) : QString("Spectrum %1").arg(index.row() + 1);
        if (role == Qt::BackgroundRole && isColor)
            return ground;
        if (role == Qt::ForegroundRole && isColor)
            return widgets::readableOn(ground, Qt::black);
        return {};
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::DisplayRole ? section == 0 ? "Spectrum" : "Color"
                                                                        : QVariant();
    }

    void choose(int row, QWidget *parent)
    {
        const auto chosen = widgets::chooseColor(printing::toQColor(colors[size_t(row)]), parent);
        if (!chosen)
            return;
        colors[size_t(row)] = printing::toColor(*chosen);
        // Both cells of the row are reported, because the view repaints from this signal and would
        // otherwise go on showing the former colour.
        Q_EMIT dataChanged(index(row, 0), index(row, 1));
    }
    void copyFirstToAll()
    {
        // front() exists even for a curve without parts, since the constructor begins the list
        // with CurveColor.
        std::ranges::fill(colors, colors.front());
        Q_EMIT dataChanged(index(0, 0), index(int(colors.size()) - 1, 1));
    }

    std::vector<TColor> colors; // by spectrum
};

TImpColorsDlg::TImpColorsDlg(TCurveSettings &curve, QWidget *parent)
    : Dialog("ImpColorsDlg", "Select color", parent)
{
    auto *model = new Model(curve);
    QTableView *grid = add(widgets::tableView("ColorStringGrid", model), 1);
    widgets::showAllColumns(*grid);
    connect(grid, &QTableView::clicked, this,
            [this, model](const QModelIndex &cell) { model->choose(cell.row(), this); });
    addButton("CopyButton", "Copy first color to all", [model] { model->copyFirstToAll(); });
    addOkCancel([model, &curve] {
        curve.CurveColor = model->colors.front();
        // With two parts the list holds three colours: parts[0] takes colors[1] and parts[1] takes
        // colors[2].
        for (size_t i = 0; i < curve.parts.size(); ++i)
            curve.parts[i].CurveColor = model->colors[i + 1];
        return true;
    });
}

} // namespace datamgmt
