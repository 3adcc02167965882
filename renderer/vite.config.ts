import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { defineConfig } from "vite";
import solid from "vite-plugin-solid";
import { ownIcons } from "../scripts/lib/own-icons.mjs";
import { MARK_PIXELS, PIXEL_RENDER_H } from "./kit/marks/pixels.ts";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const mark = MARK_PIXELS.map(([x, y, width]) => `M${x} ${y}h${width}v${PIXEL_RENDER_H}h-${width}z`);

// Pages and main process belong to one channel; whoever builds without naming one is a developer.
process.env.VITE_CHANNEL ??= process.env.FERROLIN_CHANNEL ?? "dev";

export default defineConfig({
  root: here("."),
  plugins: [
    solid(),
    ownIcons,
    {
      // Each file that a page waits for before its first picture delays every start.
      name: "first-picture",
      transformIndexHtml: (html) =>
        html
          .replace('d="MARK"', `d="${mark.join("")}"`)
          .replace("THEME", () => readFileSync(here("theme/preload.js"), "utf8")),
    },
    {
      // The page paints its first mark without its sheets, and `index.tsx` applies them.
      name: "late-sheets",
      apply: "build",
      transformIndexHtml: {
        order: "post",
        handler: (html, { path }) =>
          path === "/index.html"
            ? html.replaceAll('<link rel="stylesheet"', '<link rel="stylesheet" media="print"')
            : html,
      },
    },
    {
      // The typesetter of formulas brings each of its fonts three times.
      name: "one-font-format",
      enforce: "pre",
      transform: (code, id) =>
        id.includes("/katex/") && id.endsWith(".css")
          ? code.replace(/,url\([^)]+\.(?:woff|ttf)\) format\("\w+"\)/g, "")
          : undefined,
    },
  ],
  // Each grammar stays a file of its own, fetched when code needs it.
  worker: { format: "es" },
  build: {
    outDir: here("../out/renderer"),
    emptyOutDir: true,
    target: "chrome120",
    rolldownOptions: { input: [here("index.html"), here("loading.html")] },
  },
});
