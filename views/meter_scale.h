#pragma once

double dbToAmp(double decibels);

// Where a level stands on a meter: 0 below -80 dB, 1 from 0 dB on. A bounds test and one table read.
float meterValueAt(float decibels);
