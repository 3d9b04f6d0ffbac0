import { scaleLinear } from 'd3-scale';
import { area, curveLinear, curveMonotoneX, line } from 'd3-shape';
import { clamp } from '#lib/multi/utils/numbers.ts';

export interface Series {
  name: string;
  /** One for each label; null where nothing was measured. */
  values: (number | null)[];
  /** Any CSS colour; on phone pages one of `seriesColors`. */
  color: string;
  /** Of the area under the line, where that differs. */
  wash?: string;
  /** Of single bars, by their place. */
  barColors?: (string | undefined)[];
}

export const seriesColors = {
  first: { color: 'var(--series-first)' },
  second: { color: 'var(--series-second)' },
  pulse: { color: 'var(--series-pulse)' },
  sys: { color: 'var(--series-sys)' },
  dia: { color: 'var(--series-dia)' },
  glucose: { color: 'var(--series-glucose-line)', wash: 'var(--series-glucose)' },
  bar: { color: 'var(--series-bar)' }
} satisfies Record<string, Pick<Series, 'color' | 'wash'>>;

export type ChartType = 'area' | 'line' | 'bars';

/**
 * `card` answers finger, mouse and keys. The other two are only looked at and never take the focus: `strip` runs from
 * edge to edge, `axes` has labels and a grid, to be read from an armchair.
 */
export type ChartLook = 'card' | 'strip' | 'axes';

export interface ChartOptions {
  series: Series[];
  count: number;
  type: ChartType;
  look: ChartLook;
  isSmooth: boolean;
  range?: [number, number];
  width: number;
  height: number;
}

export const axisLabelSize = 20;

const margins: Record<ChartLook, { top: number; side: number; left: number; bottom: number }> = {
  card: { top: 10, side: 7, left: 0, bottom: 0 },
  strip: { top: 4, side: 0, left: 0, bottom: 0 },
  axes: { top: 12, side: 0, left: 3 * axisLabelSize, bottom: 1.7 * axisLabelSize }
};

const measured = ({ values }: Series) => values.filter((value) => value !== null);

/** A line needs two values, a bar one. */
export const canDraw = (series: Series[], type: ChartType) =>
  series.some((one) => measured(one).length >= (type === 'bars' ? 1 : 2));

function valueRange({ series, type, look, range }: ChartOptions): [number, number] {
  const values = series.flatMap(measured);
  const [least, most] = [Math.min(...values), Math.max(...values)];
  if (range) return [Math.min(range[0], least), Math.max(range[1], most)];
  // Without an axis to say otherwise, people compare the lengths of bars.
  if (type === 'bars' && look !== 'axes') return [0, most || 1];
  if (least === most) return [least - 1, most + 1];
  const floor = least - (most - least) * (type === 'line' ? 0.15 : 0.4);
  return [least < 0 ? floor : Math.max(0, floor), most];
}

function barPath(middle: number, top: number, bottom: number, width: number, corner: number): string {
  const radius = Math.min(corner, width / 2, bottom - top);
  const turn = `a${radius},${radius} 0 0 1 ${radius},`;
  return `M${middle - width / 2},${bottom}V${top + radius}${turn}${-radius}h${width - 2 * radius}${turn}${radius}V${bottom}Z`;
}

/** Where everything stands, in pixels. */
export function layOutChart(options: ChartOptions) {
  const { series, count, type, look, isSmooth, width, height } = options;
  const margin = margins[look];
  const [left, right, bottom] = [margin.left + margin.side, width - margin.side, height - margin.bottom];

  // Bars and labels need room on both sides of their place; a bare line begins at the edge.
  const inset = type === 'bars' || look === 'axes' ? 0.5 : 0;
  const x = scaleLinear([-inset, count - 1 + inset], [left, right]);
  const y = scaleLinear(valueRange(options), [bottom, margin.top]);
  if (look === 'axes') y.nice(4);
  const step = x(1) - x(0);

  // This curve never swings beyond a measured value.
  const curve = isSmooth ? curveMonotoneX : curveLinear;
  const [barWidth, corner] = look === 'axes' ? [step / 2, 4] : [step * 0.66, step];

  const shapes = series.map((one) => {
    const points = one.values.flatMap((value, index) => (value === null ? [] : { index, x: x(index), y: y(value) }));
    const places = points.map((point): [number, number] => [point.x, point.y]);
    return {
      series: one,
      points,
      level: places.reduce((sum, [, top]) => sum + top, 0) / (places.length || 1),
      line: type === 'bars' ? null : line().curve(curve)(places),
      area: type === 'area' ? area().curve(curve).y0(bottom)(places) : null,
      bars: (type === 'bars' ? points : []).map((point) => ({
        path: barPath(point.x, point.y, bottom, barWidth, corner),
        color: one.barColors?.[point.index] ?? one.color
      }))
    };
  });

  return {
    left,
    right,
    bottom,
    /** The highest first, so that each lower wash lies in front of it. */
    shapes: shapes.sort((one, other) => one.level - other.level),
    ticks: y.ticks(4).map((value) => ({ value, y: y(value) })),
    /** Only every so many labels have room. */
    labelStride: Math.max(1, Math.ceil((3 * axisLabelSize) / step)),
    xOf: (index: number) => x(index),
    indexAt: (pixel: number) => clamp(Math.round(x.invert(pixel)), 0, count - 1)
  };
}

export type ChartLayout = ReturnType<typeof layOutChart>;
