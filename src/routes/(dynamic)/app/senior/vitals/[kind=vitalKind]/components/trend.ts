import type { VitalReading, VitalType } from '#stores/records/types.ts';
import { vitalKinds, vitalMeasures } from '#stores/vitals/vitalKinds.ts';
import {
  averageValue,
  comparableReadings,
  formatChartLabel,
  shownUnit,
  shownValue
} from '#stores/vitals/vitalValues.ts';
import { seriesColors } from '#ui/charts/chart.ts';

/** Of one kind's readings, newest first: a chart of the seven newest, and averages of all. A pulse has none. */
export function describeTrend(type: VitalType, all: VitalReading[], isImperial: boolean) {
  const { fields } = vitalKinds[type];
  const readings = comparableReadings(all);
  const [latest] = readings;
  const charted = readings
    .filter((reading) => fields.some((field) => shownValue(reading, field, isImperial) !== null))
    .slice(0, 7)
    .reverse();
  return {
    labels: charted.map(({ measuredAt }) => formatChartLabel(measuredAt)),
    series: fields.map((field, index) => ({
      name: latest?.label || vitalMeasures[field].name,
      values: charted.map((reading) => shownValue(reading, field, isImperial)),
      ...seriesColors[field === 'pulse' ? 'pulse' : index ? 'second' : 'first']
    })),
    averages: fields
      .filter((field) => field !== 'pulse')
      .map((field) => {
        const { name, decimals } = vitalMeasures[field];
        const unit = shownUnit(latest, field, isImperial);
        return {
          name: `Avg ${name}`,
          value: averageValue(readings, field, isImperial)?.toFixed(decimals),
          unit: field === 'spo2' ? unit : ` ${unit}`
        };
      })
  };
}
