/**
 * Only one window has a thing in hand; answers how it is put back, or nothing if another one has it. The browser
 * puts it back when the page dies.
 */
export const claim = (name: string) =>
  new Promise<(() => void) | undefined>((answer) => {
    void navigator.locks.request(name, { ifAvailable: true }, (lock) => {
      if (lock) return new Promise<void>((putBack) => answer(putBack));
      return answer(undefined);
    });
  });
