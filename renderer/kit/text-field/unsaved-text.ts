import { createSignal } from "solid-js";

/** The field that somebody types in, with its text as it was saved last. */
const [typedIn, setTypedIn] = createSignal<{
  readonly field: HTMLInputElement;
  readonly saved: string;
}>();

export const isTextUnsaved = () => typedIn() !== undefined;

/** For a page whose fields save themselves when they are left: until then, Escape takes back what was typed. */
export function watchTyping(page: HTMLElement) {
  page.addEventListener("beforeinput", ({ target: field }) => {
    if (!(field instanceof HTMLInputElement) || field.type === "search") return;
    if (typedIn()?.field !== field) setTypedIn({ field, saved: field.value });
  });
}

/** Some save while they are typed in: that is kept. */
export const noteTextSaved = () => void setTypedIn();

/** Whether there was something to take back. */
export function takeBackText(): boolean {
  const { field, saved = "" } = typedIn() ?? {};
  setTypedIn();
  if (!field || field !== document.activeElement || field.value === saved) return false;
  field.value = saved;
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  return true;
}
