const tokens = {
  accent: ["--charte-canon-accent", "#526FFF"],
  bg: ["--charte-canon-bg", "#ffffff"],
  fg: ["--charte-canon-fg", "#000000"],
  hairline: ["--charte-canon-hairline", "#ececec"],
  textMuted: ["--charte-canon-text-muted", "#434343"],
  toneSuccess: ["--charte-canon-tone-success", "#16a34a"],
  toneWarning: ["--charte-canon-tone-warning", "#e8590c"],
  toneCritical: ["--charte-canon-tone-critical", "#e5484d"],
  toneNeutral: ["--charte-canon-tone-neutral", "#6f6f76"],
} as const;

type ColourToken = keyof typeof tokens;
export type ChartColours = Readonly<Record<ColourToken, string>>;

/** A canvas takes no custom properties: their values are read each time that a chart is drawn. */
export function readChartColours(): ChartColours {
  const root = getComputedStyle(document.documentElement);
  const entries = Object.entries(tokens).map(([name, [token, fallback]]) => [
    name,
    root.getPropertyValue(token).trim() || fallback,
  ]);
  return { ...Object.fromEntries(entries), ...forcedColours() };
}

/** Who chose the colours of all programs gets a canvas in them: the page leaves it as it is. */
function forcedColours(): Partial<ChartColours> {
  if (!matchMedia("(forced-colors: active)").matches) return {};
  const probe = document.createElement("i");
  document.body.append(probe);
  const read = (name: string) => {
    probe.style.color = name;
    return getComputedStyle(probe).color;
  };
  const [text, bg] = [read("CanvasText"), read("Canvas")];
  probe.remove();
  return { bg, fg: text, textMuted: text, hairline: text };
}

/** Red, green and blue of "#2563eb", "#fff" or "rgb(37 99 235 / 50%)". */
function parseRgb(colour: string): readonly number[] | undefined {
  const [, short, long] = /^#(?:([\da-f]{3})|([\da-f]{6}))$/i.exec(colour.trim()) ?? [];
  const digits = short ? short.replace(/./g, "$&$&") : long;
  if (digits) return digits.match(/../g)?.map((pair) => Number.parseInt(pair, 16));
  const parts = colour
    .match(/[\d.]+/g)
    ?.slice(0, 3)
    .map(Number);
  return parts?.length === 3 ? parts.map(Math.round) : undefined;
}

export function withAlpha(colour: string, alpha: number): string {
  const parts = parseRgb(colour);
  return parts ? `rgba(${parts.join(", ")}, ${alpha})` : colour;
}

/** The names that a view may write. */
const names: ReadonlyMap<string, ColourToken> = new Map(
  Object.entries({
    accent: "accent primary blue cyan info",
    fg: "black fg foreground",
    textMuted: "gray grey muted",
    toneNeutral: "neutral purple pink",
    toneSuccess: "green success",
    toneWarning: "amber orange yellow warning",
    toneCritical: "red critical",
  }).flatMap(([token, words]) => words.split(" ").map((word) => [word, token as ColourToken])),
);

export function paletteColour(colours: ChartColours, index: number): string {
  const { accent, fg, textMuted, toneNeutral, hairline } = colours;
  const palette = [
    ...[accent, fg, textMuted, toneNeutral],
    ...[withAlpha(accent, 0.56), withAlpha(fg, 0.22), hairline],
  ];
  return palette[index % palette.length] ?? accent;
}

/** What isn't a name takes the colour of its place. */
export function namedColour(colours: ChartColours, name: string, index: number): string {
  const token = names.get(name.trim().toLowerCase());
  return token ? colours[token] : paletteColour(colours, index);
}

/** One colour for each series, by the names between commas. */
export function seriesColours(colours: ChartColours, written = "", count: number): string[] {
  const given = written.split(",");
  return Array.from({ length: count }, (_, index) =>
    namedColour(colours, given[index] ?? "", index),
  );
}
