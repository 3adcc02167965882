/*
 * Draws the mark and its surrounding lights into character grids and hands them back as two texts
 * for a given time. The model, the orbits and the stars are set up once from the seed, and the
 * typed arrays are filled anew in each frame instead of being allocated again. Within a frame the
 * figure must be drawn before the lights, because a light is placed only where the figure has left
 * its cell empty.
 */
import { MARK_PIXELS } from "../../../kit/marks/pixels";
import { buildModel, CHAR_ASPECT, HERO_COLS, HERO_ROWS, type HeroModel } from "./model";
import { burstEnvelope, heroPhi, heroTilt } from "./motion";
import { hash2, mulberry32, normalize } from "./numbers";

/**
 * The distance of the eye, in cells. A point at depth z is scaled by CAMERA / (CAMERA + z), so
 * negative depths come out larger and positive ones smaller.
 */
const CAMERA = HERO_ROWS * 2.6;
/** From the densest glyph to the faintest. */
const RAMP = "@$#*!=;:~-,.";
/**
 * Kept at unit length, so that its dot product with a unit normal stays between -1 and 1, the
 * range the shading expects.
 */
const LIGHT = normalize([-0.7, -0.55, -0.25]);
const CELLS = HERO_COLS * HERO_ROWS;
const [MIDDLE_COL, MIDDLE_ROW] = [HERO_COLS / 2, HERO_ROWS / 2];

/** Halves go upwards, as in all places of the grid. */
const round = (value: number) => Math.floor(value + 0.5);

/** The cell of the grid at a place, or nothing outside it. */
function cellAt(column: number, row: number): number | undefined {
  // The column needs its own check: a column equal to HERO_COLS would otherwise give the first
  // cell of the next row.
  const isInside = column >= 0 && column < HERO_COLS && row >= 0 && row < HERO_ROWS;
  return isInside ? row * HERO_COLS + column : undefined;
}

/** The rotation of every square about its own axis, nine numbers a square. */
function turnCells({ cells }: HeroModel, strength: number, matrices: Float32Array) {
  for (const [index, { axis, spin }] of cells.entries()) {
    const [x, y, z] = axis;
    const [cos, sin] = [Math.cos(spin * strength), Math.sin(spin * strength)];
    // Rodrigues' formula, written row by row; it is a pure rotation only for an axis of unit
    // length. At strength 0 the cosine is 1 and rest is 0, which leaves the identity.
    const rest = 1 - cos;
    matrices.set(
      [
        cos + x * x * rest,
        x * y * rest - z * sin,
        x * z * rest + y * sin,
        y * x * rest + z * sin,
        cos + y * y * rest,
        y * z * rest - x * sin,
        z * x * rest - y * sin,
        z * y * rest + x * sin,
        cos + z * z * rest,
      ],
      index * 9,
    );
  }
}

interface HeroFrame {
  readonly figure: string;
  readonly ambient: string;
}

/** The turning mark with a few lights around it, as text at any moment. */
export function createHeroScene(seed = 7) {
  const model = buildModel(MARK_PIXELS);
  // One generator feeds orbiters and stars in turn, so an added or moved draw changes everything
  // drawn after it, even for the same seed.
  const draw = mulberry32(seed);
  const orbiters = Array.from({ length: 9 }, (_, id) => {
    const radius = HERO_ROWS * (0.45 + 0.35 * draw());
    const pace = 0.05 + 0.09 * draw();
    const speed = draw() < 0.45 ? -pace : pace;
    return { id, radius, speed, phase: 2 * Math.PI * draw(), incl: (draw() - 0.5) * 1.6 };
  });
  const stars = Array.from({ length: 6 }, () => ({
    col: Math.floor(HERO_COLS * draw()),
    row: Math.floor(HERO_ROWS * draw()),
    freq: 0.1 + 0.25 * draw(),
    phase: 2 * Math.PI * draw(),
  }));
  // Holds the perspective factor of the nearest point so far, not a distance: larger is nearer,
  // and 0 means that nothing is there yet.
  const depth = new Float32Array(CELLS);
  // 0 is an empty cell; other values are a position in RAMP plus one.
  const shade = new Uint8Array(CELLS);
  const lights = new Uint8Array(CELLS);
  const matrices = new Float32Array(model.cells.length * 9);

  function renderModel(phi: number, theta: number, burst: number) {
    depth.fill(0);
    shade.fill(0);
    // The matrices are left stale while there is no burst, which does no harm because the loop
    // below reads them only when burst is above 0.
    if (burst > 0) turnCells(model, burst, matrices);
    const { pts, count, scale, cellOf, cells } = model;
    const [cosP, sinP] = [Math.cos(phi), Math.sin(phi)];
    const [cosT, sinT] = [Math.cos(theta), Math.sin(theta)];
    const [lightX, lightY, lightZ] = LIGHT;

    // Tens of thousands of points thirty times a second: plain numbers only.
    const at = (index: number) => pts[index] as number;
    for (let point = 0; point < count; point++) {
      const start = point * 6;
      let [x, y, z] = [at(start), at(start + 1), at(start + 2)];
      let [nx, ny, nz] = [at(start + 3), at(start + 4), at(start + 5)];
      const cell = burst > 0 ? cells[cellOf[point] as number] : undefined;
      if (cell) {
        const first = (cellOf[point] as number) * 9;
        const m = (index: number) => matrices[first + index] as number;
        // A square turns about its own centre, which lies at depth 0, so z needs no shift. The
        // centre is added back after the turn, together with the push along the square's
        // direction.
        const [rx, ry, rz] = [x - cell.cx, y - cell.cy, z];
        const [dx, dy, dz] = cell.direction;
        x = m(0) * rx + m(1) * ry + m(2) * rz + cell.cx + burst * dx;
        y = m(3) * rx + m(4) * ry + m(5) * rz + cell.cy + burst * dy;
        z = m(6) * rx + m(7) * ry + m(8) * rz + burst * dz;
        const [ax, ay, az] = [nx, ny, nz];
        nx = m(0) * ax + m(1) * ay + m(2) * az;
        ny = m(3) * ax + m(4) * ay + m(5) * az;
        nz = m(6) * ax + m(7) * ay + m(8) * az;
      }
      // First the turn by phi about the vertical axis, then the tilt by theta about the horizontal
      // one. The normal below must go through the same two steps in the same order.
      const x1 = x * cosP + z * sinP;
      const z1 = z * cosP - x * sinP;
      const y2 = y * cosT - z1 * sinT;
      const z2 = y * sinT + z1 * cosT;
      const persp = CAMERA / (CAMERA + z2 * scale);
      const place = cellAt(
        round(MIDDLE_COL + (x1 * scale * persp) / CHAR_ASPECT),
        round(MIDDLE_ROW + y2 * scale * persp),
      );
      // A point that is not nearer than the one already in its cell is dropped here, before the
      // work on its normal.
      if (place === undefined || persp <= (depth[place] as number)) continue;
      depth[place] = persp;
      const nx1 = nx * cosP + nz * sinP;
      const nz1 = nz * cosP - nx * sinP;
      const ny2 = ny * cosT - nz1 * sinT;
      const nz2 = ny * sinT + nz1 * cosT;
      const brightness = nx1 * lightX + ny2 * lightY + nz2 * lightZ;
      // The lower bound matters: a negative base with a fractional power would give NaN. A
      // brightness of 0 becomes 0.5 ** 1.4, about 0.38; times 12 glyphs that is 4.5, so 5 is
      // stored and "!" is shown.
      const tone = Math.max(0, (brightness + 1) / 2) ** 1.4;
      shade[place] = 1 + Math.min(RAMP.length - 1, Math.floor(RAMP.length * tone));
    }
  }

  function light(place: number | undefined, glyph: string) {
    // The first light in a cell keeps it, so orbiters win over stars.
    if (place !== undefined && !shade[place] && !lights[place]) {
      lights[place] = glyph.charCodeAt(0);
    }
  }

  function renderAmbient(t: number) {
    lights.fill(0);
    for (const { id, radius, speed, phase, incl } of orbiters) {
      const angle = phase + speed * t;
      const distance = radius * Math.sin(angle);
      // The tilt of the orbit splits the distance into depth, by the cosine, and height, by the
      // sine.
      const persp = CAMERA / (CAMERA + distance * Math.cos(incl));
      const place = cellAt(
        round(MIDDLE_COL + (radius * Math.cos(angle) * persp) / CHAR_ASPECT),
        round(MIDDLE_ROW - distance * Math.sin(incl) * persp),
      );
      // The second argument changes once in 1.25 units of t, so a flash to "+" lasts for a whole
      // step instead of flickering from frame to frame.
      light(place, hash2(id, Math.floor(0.8 * t)) > 0.94 ? "+" : ".");
    }
    for (const { col, row, freq, phase } of stars) {
      const wave = Math.sin(2 * Math.PI * freq * t + phase);
      if (wave > 0.45) light(cellAt(col, row), wave > 0.985 ? "+" : ".");
    }
  }

  const toText = (grid: Uint8Array, glyphOf: (value: number) => string) =>
    Array.from({ length: HERO_ROWS }, (_, row) =>
      Array.from(grid.subarray(row * HERO_COLS, (row + 1) * HERO_COLS), (value) =>
        value ? glyphOf(value) : " ",
      ).join(""),
    ).join("\n");

  return {
    cols: HERO_COLS,
    rows: HERO_ROWS,
    // Both times are on the same clock; without burstStart the squares stay in place.
    frame(t: number, burstStart?: number): HeroFrame {
      const burst = burstStart === undefined ? 0 : burstEnvelope(t - burstStart);
      renderModel(heroPhi(t), heroTilt(t), burst);
      renderAmbient(t);
      return {
        figure: toText(shade, (value) => RAMP[value - 1] ?? " "),
        ambient: toText(lights, (value) => String.fromCharCode(value)),
      };
    },
  };
}
