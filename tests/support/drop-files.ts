/*
 * Carries files from the test into the page and fires the drag events there, with one
 * `DataTransfer` for both.
 */
import type { Page } from "playwright";

export interface DroppedFile {
  readonly name: string;
  readonly content: Uint8Array | string;
}

/** Lets files fall on the window as a file manager does. */
export async function dropFiles(page: Page, files: readonly DroppedFile[]): Promise<void> {
  // Base64 because arguments of `evaluate` are serialised on their way to the page; strings are
  // encoded as UTF-8 first.
  const list = files.map(({ name, content }) => ({
    name,
    content: Buffer.from(content).toString("base64"),
  }));
  await page.evaluate((files) => {
    const dataTransfer = new DataTransfer();
    for (const { name, content } of files) {
      const bytes = Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0));
      dataTransfer.items.add(new File([bytes], name));
    }
    for (const type of ["dragover", "drop"]) {
      document.body.dispatchEvent(
        new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }),
      );
    }
  }, list);
}
