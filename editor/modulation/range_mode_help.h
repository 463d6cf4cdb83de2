// The help of the "Range mode" switcher, which modulators, multiparameters and MIDI controllers share.
#pragma once

// Holds the help text that explains how value, range and mode together give the interval; being
// inline, it is one object however many sources include it. Half of the range lies on either side
// of the value: 10% with range 50% would span -15% to 35%, which full range mode shifts to 0% to
// 50%.
inline constexpr char RangeModeHelp[] =
    "<name>Range mode</name> defines how the parameter range is deduced. <p><value>Up and down</value> mode makes the "
    "values go above and below selected <reference>Value</reference>, which is considered the center. The interval is "
    "compressed if necessary. For example, when value is 10% and range 100%, possible outputs are going from 0% to "
    "20%, thus maximal interval around 10%.<p><value>Full range mode</value> is similar, except the interval is never "
    "compressed, so the selected value may not be the center anymore. For example, when value is 10% and range 50%, "
    "possible outputs are going from 0% to 50%. But if value is 50%, then the interval is from 25% to "
    "75%.<p><value>Up/down only modes</value> go from the selected value up/down only. For example, when value is 10% "
    "and range 50%, possible outputs are going from 10% to 60% in up only mode.<p><value>Interval mode</value> is the "
    "most simple and goes between specified value and maximal value.";
