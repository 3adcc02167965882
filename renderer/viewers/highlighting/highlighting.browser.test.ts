/*
 * Checks in a real browser that `showCode` puts text in place at once, colours it later, and
 * starts afresh when language or text no longer continue what was shown.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { showCode } from "./coloured-code";

const program = `-- Solde des comptes
select account, sum(debit) as "Débit"
from journal_entry_line
where posted > '2026-10-01';
`;

function createHost() {
  const host = document.body.appendChild(document.createElement("code"));
  onTestFinished(() => host.remove());
  return host;
}

/** What a reader sees: the runs of one colour, blanks aside. */
const coloursOf = (host: Element) =>
  [...host.querySelectorAll("span")].map(({ style, textContent }) => [textContent, style.color]);

test("code has its colours as variables of the theme, also while it grows", async () => {
  const whole = createHost();
  showCode(whole, "sql", program);
  expect(whole.textContent).toBe(program);
  // The engine comes with the first code.
  await vi.waitFor(() => expect(coloursOf(whole)).not.toEqual([]));
  expect(coloursOf(whole)).toEqual(
    expect.arrayContaining([
      ["select", "var(--syntax-keyword)"],
      ["'2026-10-01'", "var(--syntax-string)"],
    ]),
  );

  const growing = createHost();
  // Steps of 7 cut through words: the first pieces are "" and "-- Sold". The text must be complete
  // right after each call, before any colour has come.
  for (let end = 0; end <= program.length; end += 7) {
    showCode(growing, "sql", program.slice(0, end));
    expect(growing.textContent).toBe(program.slice(0, end));
    await new Promise(requestAnimationFrame);
  }
  // Steps of 7 end at the full text only if its length is a multiple of 7. If they did, this call
  // adds nothing.
  showCode(growing, "sql", program);
  await vi.waitFor(() => expect(coloursOf(growing)).toEqual(coloursOf(whole)));
  expect(growing.textContent).toBe(program);
});

test("another text or language begins anew; a language without grammar stays plain", async () => {
  const host = createHost();
  showCode(host, "sql", "select 1");
  // The "sql" text node has left the host by now, so colours that still arrive for it have nowhere
  // to go.
  showCode(host, "json", '{"total": 12}');
  await vi.waitFor(() => expect(host.querySelectorAll("span").length).toBeGreaterThan(2));
  expect(host.textContent).toBe('{"total": 12}');

  // Every plain object inherits `constructor`, so a lookup that isn't limited to own keys would
  // take it for a known language.
  showCode(host, "constructor", "new Date()");
  // What is shown after it has its colours later.
  const next = createHost();
  showCode(next, "json", '{"total": 12}');
  await vi.waitFor(() => expect(coloursOf(next)).not.toEqual([]));
  // Compared as markup, because `textContent` would be the same with spans around the words.
  expect(host.innerHTML).toBe("new Date()");
});
