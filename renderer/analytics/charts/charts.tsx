/*
 * Turns the attributes written on a chart, and the rows of a source around it if there is one,
 * into a chart.js picture and a visually hidden table of the same figures. The exported components
 * differ in the drawing function they hand to one shared frame. The frame derives the figures in a
 * memo, and an effect draws them once the library has loaded: its first drawing creates the chart,
 * later ones update it in place.
 */
import type { Chart } from "chart.js";
import { createEffect, createMemo, createResource, For, on, onCleanup, Show } from "solid-js";
import { isSame } from "../../foundation/values";
import { prefersReducedMotion } from "../../kit/reduced-motion";
import { useOptionalSource } from "../sources/contexts";
import { readChartColours } from "./chart-colours";
import { type ChartAttributes, type ChartFigures, chartFigures, figureText } from "./chart-data";
import {
  barPicture,
  type ChartPicture,
  cascadePicture,
  type Drawing,
  linePicture,
  piePicture,
} from "./chart-pictures";
import "./charts.css";

/** Beyond it, movement only costs time. */
const mostMovingPoints = 500;

/** The library comes with the first chart; a canvas doesn't wait for its letters. */
const loadLibrary = async () => {
  // Both load at the same time, and the first drawing waits for the slower one.
  const [{ Chart }] = await Promise.all([
    import("chart.js/auto"),
    document.fonts.load("12px Inter"),
  ]);
  // These defaults are global to the library, so they have to be set before a chart is built. Each
  // frame runs this again, which only assigns the same values.
  Object.assign(Chart.defaults.font, {
    family: "'Inter', 'Inter Fallback', sans-serif",
    size: 12,
  });
  return Chart;
};

function ChartFrame(props: {
  readonly written: ChartAttributes;
  readonly draw: (drawing: Drawing) => ChartPicture;
}) {
  const source = useOptionalSource();
  const [library] = createResource(loadLibrary);
  // Columns and rows are read inside the memo, so a change of either recomputes the figures. An
  // equal result keeps the former object, and the drawing effect doesn't run.
  const figures = createMemo(
    () => chartFigures(props.written, source && { columns: source.columns(), rows: source.rows() }),
    undefined,
    // Most changes of the books don't touch these figures.
    { equals: isSame },
  );
  // A list without any series counts as empty too, since "every" is true of an empty list.
  const isEmpty = () => figures().series.every(({ data }) => data.length === 0);
  const name = () =>
    props.written.title ||
    figures()
      .series.map(({ label }) => label)
      .join(", ");

  // Runs as the ref of a new canvas. When figures disappear the canvas goes with its chart, and
  // when they return a new canvas gets a new chart.
  const draw = (canvas: HTMLCanvasElement) => {
    let chart: Chart | undefined;
    // Only the library and the figures rerun this; the title, colours and motion preference are
    // read on each run without being tracked.
    createEffect(
      on([library, figures], ([Library, shown]) => {
        if (!Library) return;
        // 12 labels in 3 series make 36 points, which move; 100 labels in 6 series make 600, which
        // don't.
        const points = shown.labels.length * shown.series.length;
        const picture = props.draw({
          title: props.written.title,
          figures: shown,
          colours: readChartColours(),
          isStill: points > mostMovingPoints || prefersReducedMotion(),
        });
        if (!chart) {
          chart = new Library(canvas, picture as never);
          return;
        }
        // The one on show moves to its new figures.
        Object.assign(chart, { data: picture.data, options: picture.options });
        // Assigning data and options paints nothing by itself.
        chart.update();
      }),
    );
    // The canvas may go before the library has arrived, and then there is no chart to destroy.
    onCleanup(() => chart?.destroy());
  };

  // Without figures, the message still shows when there is no source, or when the source has
  // neither an error nor rows. With an error, or with rows that gave no figure, the frame shows
  // nothing.
  return (
    // Why there is nothing to draw of a source, others tell.
    <Show when={!isEmpty() || !(source?.error() || source?.rows().length)}>
      <div class="tolvo-canon-frame chart-frame">
        <Show
          when={!isEmpty()}
          fallback={<p>{source?.loading() ? "Chargement..." : "Aucune donnée"}</p>}
        >
          <div>
            <canvas ref={draw} role="img" aria-label={name()} />
          </div>
          <Figures of={figures()} name={name()} />
        </Show>
      </div>
    </Show>
  );
}

/** What the pointer reads in the picture, for those who have none. */
const Figures = (props: { readonly of: ChartFigures; readonly name: string }) => (
  <table class="sr-only">
    <caption>{props.name}</caption>
    <thead>
      <tr>
        <td />
        <For each={props.of.series}>{({ label }) => <th scope="col">{label}</th>}</For>
      </tr>
    </thead>
    <tbody>
      <For each={props.of.labels}>
        {(label, index) => (
          <tr>
            <th scope="row">{label}</th>
            <For each={props.of.series}>
              {({ data }) => <td>{figureText(props.of, data[index()])}</td>}
            </For>
          </tr>
        )}
      </For>
    </tbody>
  </table>
);

/**
 * The same props serve twice: the frame derives the figures from them, and the picture takes its
 * own options.
 */
export const MdxBarChart = (
  props: ChartAttributes & { readonly colors?: string; readonly stacked?: string },
) => <ChartFrame written={props} draw={(drawing) => barPicture(drawing, props)} />;

export const MdxWaterfallChart = (props: ChartAttributes) => (
  <ChartFrame written={props} draw={cascadePicture} />
);

export const MdxLineChart = (props: ChartAttributes & { readonly fill?: string }) => (
  <ChartFrame written={props} draw={(drawing) => linePicture(drawing, props)} />
);

export const MdxPieChart = (props: ChartAttributes) => (
  <ChartFrame written={props} draw={piePicture} />
);
