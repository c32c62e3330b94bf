#pragma once

#include "datamgmt/core/files/keytable.h"

// The keys that several kinds of chart share. Each kind puts its table together from these and its own.
namespace datamgmt {

using SettingsKeys = KeyTable<TChartSettings>;

SettingsKeys firstKeys(bool withVLevel);  // Title to XData
void addXLimitKeys(SettingsKeys &keys);   // XMin to XGridStyle
void addXFormatKeys(SettingsKeys &keys);  // XFormatNumeric to XMinorTicks
SettingsKeys lastKeys(bool withSpecific); // AxisFont to BottomAxisCusPos

// "Plotted" and so on, behind the curve's prefix, if it has one. A template has no legends, and only some
// charts can turn the sign of a curve.
const KeyTable<TCurveSettings> &curveKeys(SaveMode mode, bool withSign);

// Of a data file. A template has none.
KeyTable<TDataFileRec> massKeys(SaveMode mode);

// Whether a template keeps this line of a data file: not its legends and masses.
bool isInTemplate(const QString &key);

} // namespace datamgmt
