/*
 * Holds the text of an experiment document as a frame and two pieces that go into it. The frame
 * has the slot openCircuit before and behind the impedance step, and endOfStep completes that
 * step. Slots at the start of a line, such as limits, bring their own indentation and line end, so
 * they can be filled with nothing without leaving a gap. The XML declaration must remain the very
 * first text, since parseFraFile looks for it in the first line. Values land inside attributes and
 * elements, so characters special to XML must be escaped before they go in.
 */
#pragma once

// The pieces of an experiment document. `${name}` stands for a value or for another piece.
namespace formats::modulab {

// clang-format off
inline constexpr char experiment[] = R"xml(<?xml version="1.0" encoding="utf-8"?>
<ExperimentClass xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xmlns:xsd="http://www.w3.org/2001/XMLSchema">
  <ClassHeader ID="ExperimentClass" Ver="2" Name="Trevik Test" />
  <FileHeader Username="Trevik Inc." CreationDate="2025-07-25T15:17:08.2322259-05:00" LastModDate="2025-09-12T10:44:28.8150441-05:00" LastSaveLocation="C:\Trevik\FRA\Trevik Test.info">
    <FileType>Experiment</FileType>
    <ProcedureWorkbenchModulabVersion>${version}</ProcedureWorkbenchModulabVersion>
  </FileHeader>
  <Name>Trevik Test</Name>
  <sComment>${comment}</sComment>
  <DataFile>Dummy cell</DataFile>
  <HardwareRequirements Mode="ECS" Application="XM_Electrochemistry" WiringConfiguration="${WiringConfiguration}" Generation="M1" PotentiostatFromEquipment="354648" Potentiostat="Pstat1MS" FRA="FRA1MHz" Femto="NoFemtoAmmeter" HV="${HV}" InternalBooster="${InternalBooster}" ExternalBooster="${ExternalBooster}" ExternalUltraHv="NoUltraHv" SampleRef="NoSampleRef" Dssc="NoDssc" PolarityConvention="${PolarityConvention}" Grounding="${Grounding}">
    <ClassHeader ID="HardwareRequirementsClass" Ver="1" Name="" />
    <HvActive>${HvActive}</HvActive>
    <EbActive>${EbActive}</EbActive>
  </HardwareRequirements>
  <CellSetup>
    <ClassHeader ID="CellSetupClass" Ver="1" Name="" />
    <Electrode Description="Hg/HgO, NaOH(0.1M)" Voltage="0.926" />
    <Area Quantity="Area" Value="0.0001" Units="cm²" />
    <Density Quantity="Density" Value="1000000" Units="g/cm³" />
    <Weight Quantity="Mass" Value="1" Units="g" />
    <Thickness Quantity="Length" Value="0.001" Units="mm" />
    <EmptyCellCapacitance Quantity="Capacitance" Value="8.85418781762039E-13" Units="pF" Enabled="false" />
    <SternGeary Quantity="Voltage" Value="0.1" Units="mV" />
    <IsDroppingElectrode>false</IsDroppingElectrode>
    <FlickTime Quantity="Time" Value="0.05" Units="ms" />
    <SampleReferenceType>IntRef</SampleReferenceType>
    <RefConductance Quantity="Conductance" Value="1E-15" Units="S" />
    <RefCapacitance Quantity="Capacitance" Value="1E-11" Units="pF" />
  </CellSetup>
  <PotentiostatSetup>
    <ClassHeader ID="PotentiostatSetupClass" Ver="1" Name="" />
    <Ranges>
      <Terminals>TerminalsDefault</Terminals>
      <Bandwidth>${Bandwidth}</Bandwidth>
      <HighStability>${HighStability}</HighStability>
      <VoltageRangeMin>-1</VoltageRangeMin>
      <VoltageRangeMax>-1</VoltageRangeMax>
      <CurrentRangeMin>${CurrentRange}</CurrentRangeMin>
      <CurrentRangeMax>${CurrentRange}</CurrentRangeMax>
      <VoltageRangeFilter>Very_Slow</VoltageRangeFilter>
      <CurrentRangeFilter>Slow</CurrentRangeFilter>
      <AuxVoltage>
        <boolean>false</boolean>
        <boolean>false</boolean>
        <boolean>false</boolean>
        <boolean>false</boolean>
      </AuxVoltage>
      <AuxImpedance>
        <boolean>false</boolean>
        <boolean>false</boolean>
        <boolean>false</boolean>
        <boolean>false</boolean>
      </AuxImpedance>
      <LogRangeChanges>false</LogRangeChanges>
    </Ranges>
    <IrCompMethod>
      <IRCompMethod>None</IRCompMethod>
      <CorrectionFactor>0.95</CorrectionFactor>
    </IrCompMethod>
  </PotentiostatSetup>
  <SafetyLimits>
    <ClassHeader ID="SafetyLimitsClass" Ver="1" Name="" />
${limits}  </SafetyLimits>
  <HideSteps>false</HideSteps>
  <ShowStepTermination>true</ShowStepTermination>
  <ShowPstatSetup>true</ShowPstatSetup>
  <ShowControlOutputs>true</ShowControlOutputs>
  <ShowGraphSetup>true</ShowGraphSetup>
  <EndOfExperimentActions />
  <Steps>
${openCircuit}    <Step>
      <ClassHeader ID="StepClass" Ver="1" Name="Galvanostatic Impedance" />
      <StepType>${StepType}</StepType>
      <sComment />
      <StartTime>2025-07-25T15:17:08.6434669-05:00</StartTime>
      <ScanSetup>
        <ClassHeader ID="ScanSetupClass" Ver="1" Name="" />
        <BaseLevel Quantity="${quantity}" Value="${BaseLevel}" Units="${baseUnit}" Versus="${Versus}" />
        <Cycles>0</Cycles>
      </ScanSetup>
      <ImpedanceSetup>
        <ClassHeader ID="ImpedanceSetupClass" Ver="1" Name="" />
        <Mode>SweptSine</Mode>
        <StartFrequency Quantity="Frequency" Value="${StartFrequency}" Units="kHz" />
        <EndFrequency Quantity="Frequency" Value="${EndFrequency}" Units="Hz" />
        <SweepType>Logarithmic</SweepType>
        <NumPoints>${NumPoints}</NumPoints>
        <AcLevel Quantity="${quantity}" Value="${AcLevel}" Units="${acUnit}" Versus="vs Reference" />
        <MeasureNonStimulatedHarmonics>false</MeasureNonStimulatedHarmonics>
        <MultisineHarmonicsString />
        <IntegrationTime Quantity="Time" Value="${IntegrationTime}" Units="s" />
        <IntegrationCycles>${IntegrationCycles}</IntegrationCycles>
        <AutoIntegration>Off</AutoIntegration>
        <MeasurementDelay Quantity="Time" Value="0" Units="s" />
        <ChangeOrDelay Quantity="Time" Value="0" Units="s" />
        <RangeRef>Auto</RangeRef>
        <RangeMeas>Auto</RangeMeas>
      </ImpedanceSetup>
${endOfStep}${openCircuit}  </Steps>
  <AdvSettings>${AdvSettings}</AdvSettings>
</ExperimentClass>
)xml";

// An open-circuit step of 5 seconds that stops after its ScanSetup, with the Step element still
// open; endOfStep has to follow it directly. It contains no slots, so the same text can stand both
// before and behind the impedance step. The document then has three steps, from which
// readModuLabDocument concludes wrapOpenCircuit, and the impedance step is number 2; without the
// wrapping it is number 1. impedanceStepOf passes over this step because of its StepType, so that
// text must not become one of the two impedance types.
inline constexpr char openCircuitStep[] = R"xml(    <Step>
      <ClassHeader ID="StepClass" Ver="1" Name="Open Circuit" />
      <StepType>OpenCircuit</StepType>
      <StartTime>2014-05-20T10:20:01.5316474+02:00</StartTime>
      <ScanSetup>
        <ClassHeader ID="ScanSetupClass" Ver="1" Name="" />
        <Duration Quantity="Time" Value="5" Units="s" />
        <Cycles>0</Cycles>
      </ScanSetup>
)xml";

// The common end of the impedance step and the open-circuit step, from MeasurementSetup to the
// closing tag of Step. Each Step must get it exactly once: without it the next closing tag
// wouldn't match, and readModuLabDocument would report invalid XML. A change here affects both
// kinds of step. The PotentiostatSetup in it belongs to the step and has a path such as
// "Steps/1/PotentiostatSetup", so the reader doesn't mix it up with the one below the root that
// holds Bandwidth and the current range. The single termination clause is written as disabled.
inline constexpr char endOfStep[] = R"xml(      <MeasurementSetup>
        <ClassHeader ID="MeasurementSetupClass" Ver="1" Name="" />
        <MeasurementMode>Periodic</MeasurementMode>
        <IntegrationPeriod Quantity="Time" Value="1" Units="s" />
        <MeasurementRate Quantity="Time" Value="1" Units="Per second" />
        <ResetCharge>false</ResetCharge>
        <AllCycles>false</AllCycles>
        <FirstCycle>false</FirstCycle>
        <LastCycle>false</LastCycle>
        <EveryNCycles>false</EveryNCycles>
        <NumCycles>0</NumCycles>
      </MeasurementSetup>
      <TerminationConditions>
        <ClassHeader ID="TerminationConditionsClass" Ver="1" Name="" />
        <Conditions>
          <TerminationGroupClass>
            <ClassHeader ID="TerminationGroupClass" Ver="1" Name="" />
            <Clasues>
              <TerminationClauseClass Enabled="false" TerminationQuantity="Voltage" GreaterThan="true" TerminationValue="1">
                <ClassHeader ID="TerminationClauseClass" Ver="1" Name="" />
              </TerminationClauseClass>
            </Clasues>
          </TerminationGroupClass>
        </Conditions>
      </TerminationConditions>
      <PotentiostatSetup>
        <ClassHeader ID="PotentiostatSetupClass" Ver="1" Name="" />
        <IrCompAction>
          <ApplyIrComp>false</ApplyIrComp>
          <MeasureSolRes>false</MeasureSolRes>
        </IrCompAction>
      </PotentiostatSetup>
      <ControlOutputs OutputAOn="false" OutputBOn="false" OutputCOn="false">
        <ClassHeader ID="ControlOutputsClass" Ver="1" Name="" />
      </ControlOutputs>
      <IsPolarography>false</IsPolarography>
    </Step>
)xml";
// clang-format on

} // namespace formats::modulab
