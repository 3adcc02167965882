/*
 * Drops files on a real page and checks which company gets them; both companies draw on one shared
 * waiting list.
 */
import { expect, test } from "vitest";
import { keepEarlyFiles, setOpenCompany, takeEarlyFiles } from "./early-files";

/** Answers whether the browser would open the file in a window of its own. */
function drop(name: string) {
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File([], name));
  // dispatchEvent returns false once a listener has prevented the default, which takes a
  // cancelable event.
  return document.body.dispatchEvent(
    new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }),
  );
}

test("what falls between two companies is for the next one, and what one was given for no other", () => {
  const [former, next] = ["552100554", "732829320"];
  const taken = (siren: string) => takeEarlyFiles(siren).map(({ name }) => name);
  keepEarlyFiles();
  expect(drop("a.pdf")).toBe(false);
  // No company is open yet, so nothing is handed out and a.pdf keeps waiting.
  expect(taken(former)).toEqual([]);
  setOpenCompany(next);
  expect([taken(former), taken(next), taken(next)]).toEqual([[], ["a.pdf"], []]);

  drop("b.pdf");
  setOpenCompany(former);
  // b.pdf was marked with the company open at its drop.
  expect(taken(former)).toEqual([]);
  setOpenCompany(next);
  expect(taken(next)).toEqual(["b.pdf"]);
});
