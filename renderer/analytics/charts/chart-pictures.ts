/*
 * Builds the chart library's configurations for bars, cascades, lines and pies from one Drawing.
 * Each builder turns the series into datasets, takes the shared title, legend and tooltip from
 * look, adds axes where the kind has them, and hands all to picture. Colours arrive already
 * resolved to plain values, and nothing here touches a canvas.
 */
import type { ChartConfiguration, ChartOptions, TooltipItem, TooltipOptions } from "chart.js";
import { formatMetricValue } from "../sources/figures";
import {
  type ChartColours,
  namedColour,
  paletteColour,
  seriesColours,
  withAlpha,
} from "./chart-colours";
import { type ChartFigures, type ChartSeries, cascade, figureText } from "./chart-data";

/** What the chart library draws; all kinds take the settings of bars. */
export type ChartPicture = ChartConfiguration<"bar" | "line" | "pie", unknown[], string>;
/**
 * Options are typed for bars throughout; picture casts them to the wider type at the end.
 */
type Options = ChartOptions<"bar">;

/** What every kind of chart is drawn from. */
export interface Drawing {
  readonly title: string | undefined;
  readonly figures: ChartFigures;
  readonly colours: ChartColours;
  /** Without movement. */
  readonly isStill: boolean;
}

interface Hint {
  /** Beside the bars, under the line: never on what it explains. */
  readonly yAlign?: TooltipOptions["yAlign"];
  readonly label?: (item: TooltipItem<"bar">) => string;
}

/**
 * Cents depend on all the figures, not on the value alone: with 100 and 7.5 in one chart, both are
 * written with cents. An empty or missing name leaves the figure by itself.
 */
const spoken = (figures: ChartFigures, name: string | undefined, value: unknown) =>
  `${name ? `${name}\u00a0: ` : ""}${figureText(figures, value)}`;

function look({ title, figures, colours, isStill }: Drawing, hint: Hint): Options {
  const { bg, fg, hairline, textMuted } = colours;
  return {
    responsive: true,
    maintainAspectRatio: false,
    ...(isStill && { animation: false }),
    layout: { padding: { top: 4, right: 8 } },
    plugins: {
      title: {
        display: Boolean(title),
        text: title,
        align: "start",
        color: fg,
        font: { size: 14, weight: 500 },
        // Room for the upper half of the axis's highest figure.
        padding: { top: 0, bottom: 16 },
      },
      legend: {
        position: "bottom",
        labels: {
          color: textMuted,
          boxWidth: 8,
          boxHeight: 8,
          padding: 12,
          useBorderRadius: true,
          borderRadius: 2,
          // Lines are drawn last, and are named where they were written all the same.
          sort: (one, other) => (one.datasetIndex ?? 0) - (other.datasetIndex ?? 0),
        },
      },
      tooltip: {
        backgroundColor: bg,
        borderColor: hairline,
        borderWidth: 1,
        cornerRadius: 8,
        titleColor: fg,
        bodyColor: textMuted,
        padding: 10,
        caretSize: 0,
        boxWidth: 8,
        boxHeight: 8,
        boxPadding: 6,
        titleFont: { weight: 500 },
        ...(hint.yAlign && { yAlign: hint.yAlign }),
        caretPadding: hint.yAlign === "center" ? 28 : 12,
        // Without this, the tooltip could follow the drawing order, in which lines and bars differ
        // from the order they were written in.
        itemSort: (one, other) => one.datasetIndex - other.datasetIndex,
        callbacks: {
          label: hint.label ?? (({ dataset, raw }) => spoken(figures, dataset.label, raw)),
        },
      },
    },
  };
}

/** Whatever belongs to one category is told together. */
function axes({ accent, fg }: ChartColours, stacked = false): Options {
  const grid = { color: withAlpha(accent, 0.14), drawTicks: false };
  // The axis line itself is hidden, but its dash pattern still applies to the grid lines.
  const border = { display: false, dash: [1, 8] };
  const x = {
    stacked,
    border,
    grid: { ...grid, drawOnChartArea: false },
    ticks: { color: fg, padding: 8, maxRotation: 0, autoSkipPadding: 14 },
  };
  const y = {
    stacked,
    border,
    grid,
    beginAtZero: true,
    ticks: {
      color: fg,
      padding: 8,
      maxTicksLimit: 4,
      callback: (value: unknown) => formatMetricValue(value),
    },
  };
  return { interaction: { mode: "index", intersect: false }, scales: { x, y } };
}

const barLook = { borderRadius: 4, borderSkipped: false, maxBarThickness: 22 } as const;
const lineLook = ({ bg, fg }: ChartColours) => ({
  borderColor: fg,
  borderWidth: 1.5,
  tension: 0.3,
  pointBackgroundColor: bg,
  pointBorderColor: fg,
  pointRadius: 2.5,
  pointHoverRadius: 4,
});

/** Series keep what their author wrote besides; the library passes over what it doesn't know. */
const picture = (
  type: ChartPicture["type"],
  { figures }: Drawing,
  datasets: readonly object[],
  options: Options,
): ChartPicture => ({
  type,
  data: {
    labels: [...figures.labels],
    datasets: datasets as ChartPicture["data"]["datasets"],
  },
  options: options as ChartPicture["options"],
});

/**
 * What the series itself says wins over the colour given to it from outside. A list colours bar by
 * bar: ["red", "x"] gives the critical tone, then the second palette colour, as "x" is no known
 * name. A single unknown name gives the first palette colour, and an empty or missing one gives
 * `own`.
 */
function barColours({ backgroundColor: written }: ChartSeries, own: string, colours: ChartColours) {
  if (Array.isArray(written)) {
    return written.map((name, index) => namedColour(colours, String(name), index));
  }
  return typeof written === "string" && written ? namedColour(colours, written, 0) : own;
}

export function barPicture(
  drawing: Drawing,
  written: { readonly colors?: string | undefined; readonly stacked?: string | undefined },
): ChartPicture {
  const { figures, colours } = drawing;
  // Names are matched by place among all series, lines included. With "green,red" on a bar and a
  // line, "red" is used up by the line, which keeps its fixed look.
  const own = seriesColours(colours, written.colors, figures.series.length);
  // The series is spread first, so the fixed look replaces keys of the same name that its author
  // wrote. The lower `order` puts lines on top of the bars.
  const datasets = figures.series.map((series, index) =>
    series.chartType === "line"
      ? { ...series, ...lineLook(colours), type: "line", backgroundColor: colours.bg, order: 0 }
      : {
          ...series,
          ...barLook,
          order: 1,
          backgroundColor: barColours(series, own[index] ?? colours.accent, colours),
        },
  );
  return picture("bar", drawing, datasets, {
    ...look(drawing, { yAlign: "center" }),
    ...axes(colours, written.stacked === "true"),
  });
}

/** What adds to a total and what takes away from it, one after the other. */
export function cascadePicture(drawing: Drawing): ChartPicture {
  const { figures, colours } = drawing;
  // Only the first series is drawn. Without one, the defaults give an empty chart rather than an
  // error.
  const [{ label, data } = { label: "Variation", data: [] }] = figures.series;
  // Values 100, -30 and 50 float at 0 to 100, 70 to 100 and 70 to 120, in the success, critical
  // and success tones. Colours come from the signs of the original values, since the pairs are
  // sorted and no longer show a direction; zero counts as a gain.
  const steps = {
    ...barLook,
    label,
    data: cascade(data),
    backgroundColor: data.map((value) => (value < 0 ? colours.toneCritical : colours.toneSuccess)),
  };
  return picture("bar", drawing, [steps], {
    // A step's own value says more than where its bar ends.
    ...look(drawing, {
      yAlign: "center",
      // The raw value here would be the pair of ends, such as 70 and 100, so the original -30 is
      // looked up by its index.
      label: ({ dataIndex }) => spoken(figures, label, data[dataIndex]),
    }),
    ...axes(colours),
  });
}

export function linePicture(
  drawing: Drawing,
  written: { readonly fill?: string | undefined },
): ChartPicture {
  const { figures, colours } = drawing;
  const fill = written.fill === "true";
  // This colour serves the area under the line, hence the faint tint when filled. The points keep
  // the background colour from lineLook either way.
  const backgroundColor = fill ? withAlpha(colours.fg, 0.08) : colours.bg;
  const datasets = figures.series.map((series) => ({
    ...series,
    ...lineLook(colours),
    fill,
    backgroundColor,
  }));
  return picture("line", drawing, datasets, {
    ...look(drawing, { yAlign: "top" }),
    ...axes(colours),
  });
}

export function piePicture(drawing: Drawing): ChartPicture {
  const { figures, colours } = drawing;
  // All series are joined into one ring: [1, 2] and [3] become three slices, matched to the labels
  // by their place. Palette colours repeat from the eighth slice on.
  const data = figures.series.flatMap((series) => series.data);
  const slices = {
    data,
    borderColor: colours.bg,
    hoverBorderColor: colours.bg,
    borderWidth: 1,
    backgroundColor: data.map((_, index) => paletteColour(colours, index)),
  };
  // The joined ring has no series name, so only the figure is told after the category. Neither
  // axes nor a tooltip side are set, as a pie has no scales.
  const options = look(drawing, { label: ({ raw }) => spoken(figures, undefined, raw) });
  return picture("pie", drawing, [slices], options);
}
