/** The field that somebody types in, with its text as it was saved last. */
let typedIn: { readonly field: HTMLInputElement; readonly saved: string } | undefined;

/** For a page whose fields save themselves when they are left: until then, Escape takes back what was typed. */
export function watchTyping(page: HTMLElement) {
  page.addEventListener("beforeinput", ({ target: field }) => {
    if (!(field instanceof HTMLInputElement) || field.type === "search") return;
    if (typedIn?.field !== field) typedIn = { field, saved: field.value };
  });
}

/** Some save while they are typed in: that is kept. */
export function noteTextSaved() {
  typedIn = undefined;
}

/** Whether there was something to take back. */
export function takeBackText(): boolean {
  const { field, saved = "" } = typedIn ?? {};
  typedIn = undefined;
  if (!field || field !== document.activeElement || field.value === saved) return false;
  field.value = saved;
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  return true;
}
