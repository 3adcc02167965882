import { fileURLToPath } from "node:url";
import { defineConfig } from "vite";
import solid from "vite-plugin-solid";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  root: here("."),
  plugins: [solid()],
  build: {
    outDir: here("../out/renderer"),
    emptyOutDir: true,
    target: "chrome120",
    rolldownOptions: { input: [here("index.html"), here("loading.html")] },
  },
});
