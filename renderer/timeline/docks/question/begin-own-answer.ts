/** Gives the focus to the words of an answer of one's own. Tells whether the question on screen takes any now. */
export function beginOwnAnswer(): boolean {
  const dock = document.querySelector("[data-component=question-dock]");
  const field = () => dock?.querySelector("textarea");
  if (!field())
    [...(dock?.querySelectorAll<HTMLElement>("[data-answer-row]") ?? [])].at(-1)?.click();
  field()?.focus();
  return document.activeElement === field();
}
