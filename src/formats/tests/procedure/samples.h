#pragma once

#include "testing/support.h"

namespace test {

inline QByteArray tag(const QByteArray &name, const QByteArray &content)
{
    return '<' + name + '>' + content + "</" + name + '>';
}

inline QByteArray xmlProcedure(const QByteArray &steps, const QByteArray &header = {})
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
           "<?trevik-application progid=\"Trevik Procedure File\"?>\r\n"
           + tag("TrevikTestProcedure", tag("header", header) + tag("ProcSteps", steps));
}

inline QByteArray xmlStep(const QByteArray &type, const QByteArray &mode = {}, const QByteArray &value = {},
                          const QByteArray &rest = {})
{
    return tag("TestStep", tag("StepType", type) + tag("StepMode", mode) + tag("StepValue", value) + rest);
}

inline QByteArray xmlEnd(const QByteArray &type, const QByteArray &oper, const QByteArray &value,
                         const QByteArray &rest = {})
{
    return tag("EndEntry", tag("EndType", type) + tag("Oper", oper) + tag("Value", value) + rest);
}

// Four steps with the same voltage end, which step 1 and step 2 mark as a channel safety end.
inline QByteArray procedureWithSafetyEnds()
{
    const auto step = [](const QByteArray &flag) {
        const QByteArray end = xmlEnd("Voltage ", "&gt;= ", "4.3", tag("ChanSafetyEnd", flag));
        return xmlStep("  Rest  ", "", "", tag("Ends", xmlEnd("StepTime", " = ", "10") + end));
    };
    return xmlProcedure(step("true") + step("True") + step("") + step(""));
}

inline QByteArray completeProcedure()
{
    return QByteArray(R"(<?xml version="1.0" encoding="UTF-8"?>
<?trevik-application progid="Trevik Procedure File"?>
<TrevikTestProcedure>
  <header>
    <ProcedureWorkbenchVersion>
      <major>4</major>
      <minor>2</minor>
      <release>0</release>
      <build>17</build>
    </ProcedureWorkbenchVersion>
    <FileFormatVersion>
      <WBVersion>11</WBVersion>
    </FileFormatVersion>
    <ProcDesc>
      <desc>5 µA &amp; "more" too</desc>
    </ProcDesc>
    <SpecialMode>
      <mode>VESK_ENG</mode>
    </SpecialMode>
  </header>
  <ProcSteps>
    <TestStep>
      <StepType> Charge </StepType>
      <StepMode>Current </StepMode>
      <StepValue>0.5C</StepValue>
      <Limits>
        <Voltage>4.2</Voltage>
        <SMBVolt>12V</SMBVolt>
      </Limits>
      <Ends>
        <EndEntry>
          <EndType>Voltage </EndType>
          <SpecialType>CAN</SpecialType>
          <Oper>&gt;= </Oper>
          <Step>002</Step>
          <Value>4.1</Value>
          <ChanSafetyEnd>True</ChanSafetyEnd>
        </EndEntry>
        <EndEntry>
          <EndType>StepTime</EndType>
          <SpecialType> </SpecialType>
          <Oper> = </Oper>
          <Step>000</Step>
          <Value>1:00:00</Value>
        </EndEntry>
      </Ends>
      <Reports>
        <ReportEntry>
          <ReportType>StepTime</ReportType>
          <Value>::10</Value>
        </ReportEntry>
        <ReportEntry>
          <Value>7</Value>
        </ReportEntry>
      </Reports>
      <Range>A</Range>
      <Option1>Y</Option1>
      <Option2>N</Option2>
      <Option3>N</Option3>
      <Option4>Y</Option4>
      <StepNote> two
lines &amp;lt; </StepNote>
    </TestStep>
    <TestStep>
      <StepType>  End   </StepType>
      <StepMode>        </StepMode>
      <StepValue></StepValue>
      <Limits></Limits>
      <Ends></Ends>
      <Reports></Reports>
      <Range></Range>
      <Option1></Option1>
      <Option2></Option2>
      <Option3></Option3>
      <Option4></Option4>
      <StepNote></StepNote>
    </TestStep>
  </ProcSteps>
</TrevikTestProcedure>
)")
        .replace("\n", "\r\n");
}

} // namespace test
