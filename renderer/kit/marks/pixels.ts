/** A grid column's width and a row's height in drawing units. */
export const PIXEL_COL_W = 3;
export const PIXEL_ROW_H = 5;

/** Rows overlap by a hair, so that no seam shows between them at odd sizes. */
export const PIXEL_RENDER_H = 5.3;

/** A run of filled columns in one row, in drawing units. */
export type PixelRun = readonly [x: number, y: number, width: number];

const readRuns = (rows: readonly string[]): PixelRun[] =>
  rows.flatMap((row, y) =>
    [...row.matchAll(/#+/g)].map(
      ({ index, 0: run }): PixelRun => [
        index * PIXEL_COL_W,
        y * PIXEL_ROW_H,
        run.length * PIXEL_COL_W,
      ],
    ),
  );

/** A T account: as much on the debit side as on the credit side. */
export const MARK_PIXELS = readRuns([
  "###########",
  "###########",
  "    ###    ",
  "    ###    ",
  "### ### ###",
  "    ###    ",
  "    ###    ",
]);

export const WORDMARK_PIXELS = readRuns([
  "###########     ########  #####   ##     ##    ##  ##### ",
  "###########     ######## #######  ##     ##    ## #######",
  "    ###            ##    ##   ##  ##     ##    ## ##   ##",
  "    ###            ##    ##   ##  ##      ##  ##  ##   ##",
  "### ### ###        ##    ##   ##  ##      ##  ##  ##   ##",
  "    ###            ##    ##   ##  ##       ####   ##   ##",
  "    ###            ##     #####   ######    ##     ##### ",
]);
