/*
 * Mounts the chart, progress and timeline components inside static sources in a real browser and
 * checks what reaches the page. One test changes the rows of a live chart and then empties them.
 * The other mounts fixed tables and reads text and attributes back from the markup.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { show } from "../../kit/testing";
import { MdxStaticSource } from "../sources/source";
import { tableOf } from "../sources/source-table";
import { MdxBarChart } from "./charts";
import { MdxProgress } from "./progress";
import { MdxTimeline } from "./timeline";

test("a chart follows its rows without being drawn anew, and says when there are none", async () => {
  const [rows, setRows] = createSignal<(string | number)[][]>([["janv.", 10]]);
  const host = show(() => (
    <MdxStaticSource data={tableOf({ columns: ["mois", "Ventes"], rows: rows() })}>
      <MdxBarChart />
    </MdxStaticSource>
  ));
  // With no title written, the accessible name is the label of the only series. The element itself
  // is kept, to be compared by identity further down.
  const canvas = page.getByRole("img", { name: "Ventes" }).element() as HTMLCanvasElement;
  // A fresh canvas has every byte at 0, so a single byte above 0 means that something was drawn.
  const inked = () => {
    const pixels = canvas.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height).data;
    return pixels?.some((value) => value > 0);
  };
  // The chart library loads asynchronously, so the canvas stays blank for a while after mounting.
  await vi.waitFor(() => expect(inked()).toBe(true));
  setRows([
    ["janv.", 10],
    ["févr.", 20],
  ]);
  expect(host.querySelector("canvas")).toBe(canvas);
  await expect.element(page.getByRole("row", { name: "févr. 20" })).toBeInTheDocument();
  setRows([]);
  expect(host.querySelector("canvas")).toBeNull();
  await expect.element(page.getByText("Aucune donnée")).toBeVisible();
});

test("dates come in their order, and a figure is measured by another one", () => {
  const data = {
    columns: ["date", "titre", "montant", "statut"],
    rows: [
      ["2026-12-05", "Loyer", null, "Déposée"],
      ["2026-11-05", "Emprunt", 1486, "En retard"],
    ],
  };
  const host = show(() => (
    <MdxStaticSource data={tableOf(data)}>
      <MdxTimeline date="date" title="titre" value="montant" status="statut" format="euro" />
      <MdxProgress value="150" max="100" label="Réserve" />
    </MdxStaticSource>
  ));
  // Matches come in document order, so each line starts with its date.
  const lines = [...host.querySelectorAll("li")].map((line) =>
    [...line.querySelectorAll("time, strong, span")].map(({ textContent }) => textContent),
  );
  // The December row comes first in the data; the timeline has to sort it last.
  expect(lines.map(([day]) => day)).toEqual(["05/11/2026", "05/12/2026"]);
  expect(lines[1]).toContain("—");
  const tones = [...host.querySelectorAll("[data-tone]")].map((tag) =>
    tag.getAttribute("data-tone"),
  );
  // Tones follow the sorted lines: "En retard" of November, then "Déposée" of December.
  expect(tones).toEqual(["critical", "success"]);
  // 150 out of 100 would be 150 %, which is held at 100.
  expect(host.querySelector("[role=progressbar]")?.getAttribute("aria-valuenow")).toBe("100");

  const unread = show(() => (
    <MdxStaticSource data={tableOf({ rows: [] })}>
      <MdxProgress value="reserve" label="Réserve" format="euro" />
    </MdxStaticSource>
  ));
  // Without columns nothing has been read, so a dash stands there rather than an amount of zero.
  expect(unread.textContent).toBe("Réserve—");
});
