/*
 * Defines the enumerations behind the controls' properties and registers them with Qt's
 * meta-object system, so that their values can also be handled by name.
 */
#pragma once

#include <QObject>

// The values of the controls' properties. Hosts may rely on the numbers.
namespace controls {
// Gives the namespace the meta-object that the registrations below are attached to.
Q_NAMESPACE

enum TxActiveFormBorderStyle { afbNone, afbSingle, afbSunken, afbRaised };
// Values count up from 0 in the order written, so inserting or reordering names would change the
// numbers hosts hold.
enum TxPrintScale { poNone, poProportional, poPrintToFit };
enum TxBiDiMode { bdLeftToRight, bdRightToLeft, bdRightToLeftNoAlign, bdRightToLeftReadingOnly };
enum TxDragMode { dmManual, dmAutomatic };
// Right comes before centre: taRightJustify is 1 and taCenter is 2.
enum TxAlignment { taLeftJustify, taRightJustify, taCenter };
enum TxProgressBarOrientation { pbHorizontal, pbVertical };
enum TxComboBoxStyle { csDropDown, csSimple, csDropDownList, csOwnerDrawFixed, csOwnerDrawVariable };
enum TxEditCharCase { ecNormal, ecUpperCase, ecLowerCase };
enum TxBevelCut { bvNone, bvLowered, bvRaised, bvSpace };
enum TxBevelKind { bkNone, bkTile, bkSoft, bkFlat };
enum TxHelpType { htKeyword, htContext };
enum TxDTCalAlignment { dtaLeft, dtaRight };
enum TxDTDateFormat { dfShort, dfLong };
enum TxDTDateMode { dmComboBox, dmUpDown };
enum TxDateTimeKind { dtkDate, dtkTime };
// The controls start with imDontCare, which is 3 and not the zero value.
enum TxImeMode {
    imDisable,
    imClose,
    imOpen,
    imDontCare,
    imSAlpha,
    imAlpha,
    imHira,
    imSKata,
    imKata,
    imChinese,
    imSHanguel,
    imHanguel
};

// A new enum needs its own line here, or its names stay unknown to the meta-object.
Q_ENUM_NS(TxActiveFormBorderStyle)
Q_ENUM_NS(TxPrintScale)
Q_ENUM_NS(TxBiDiMode)
Q_ENUM_NS(TxDragMode)
Q_ENUM_NS(TxAlignment)
Q_ENUM_NS(TxProgressBarOrientation)
Q_ENUM_NS(TxComboBoxStyle)
Q_ENUM_NS(TxEditCharCase)
Q_ENUM_NS(TxBevelCut)
Q_ENUM_NS(TxBevelKind)
Q_ENUM_NS(TxHelpType)
Q_ENUM_NS(TxDTCalAlignment)
Q_ENUM_NS(TxDTDateFormat)
Q_ENUM_NS(TxDTDateMode)
Q_ENUM_NS(TxDateTimeKind)
Q_ENUM_NS(TxImeMode)

} // namespace controls
