/*
 * Turns one list of interface names and identifier texts into constants. The list takes a macro as
 * its argument, so whoever expands it decides what becomes of each row; here a row becomes a GUID
 * named after its interface with IID_ in front. The constants are inline, so every source that
 * includes the header shares one definition of each.
 */
#pragma once

#include "system/QRTResult.h"

// The interfaces of the library and the identifiers by which other libraries ask for them.
// clang-format off
#define QRT_INTERFACES(Interface)                                                       \
    Interface(QRTIVRXContainer,               "{355840AC-959A-45F0-9F0D-A873E689C7DC}") \
    Interface(QRTIVRXDocument,                "{D80069B0-7BC1-4490-B884-1DAEE8372449}") \
    Interface(QRTIVRXErrorReporter,           "{8D738090-0299-4BC0-9E44-1D9ED47F8674}") \
    Interface(QRTIVRXModel,                   "{ABB92805-817E-48CD-8129-52BED10809B6}") \
    Interface(QRTIDmuStream,                  "{16E9BAFA-B3FA-425B-9DEF-815B66896936}") \
    Interface(QRTIHLRExact,                   "{FCE5E5D2-6888-4724-9F93-904FAC35D310}") \
    Interface(QRTIHLRPlaneView,               "{7E0FD1B6-9AB3-4888-8602-4A0E912608F9}") \
    Interface(QRTIUVRContainerUnstream,       "{51641A5D-1E39-40D6-9E2E-068CB9B25421}") \
    Interface(QRTIVisVRXAdhesionSettingAtt,   "{18E659A1-4F45-4075-B2B9-4A6C111080C3}") \
    Interface(QRTIVizVisualizationSettingAtt, "{6A281041-79FF-42B5-87A5-FFB4D202EE86}") \
    Interface(QRTIXMLMeshMaterialStreaming,   "{E9265D08-2F48-4295-9F03-2F69980152D6}") \
    Interface(QRTISpaceDriver,                "{035A95EF-DE09-44BC-BA00-0FEDDD0FD2F5}") \
    Interface(QRTIVrcInfo,                    "{4E59AA66-C3B3-4828-932D-C53885683662}")
// clang-format on

#define QRTDeclareIdentifier(Interface, Text) inline constexpr QRTGUID IID_##Interface = Text##_iid;
// Pasting _iid onto the text makes it a user-defined literal, and constexpr has it converted while
// compiling. The row of QRTIVRXModel thus gives IID_QRTIVRXModel. A new interface needs a row in
// the list and nothing here.
QRT_INTERFACES(QRTDeclareIdentifier)
#undef QRTDeclareIdentifier
