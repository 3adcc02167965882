import { batch } from "solid-js";

/** Opens a file met in the review: its tab shows only once there is something to show. */
export function createOpenReviewFile(input: {
  showAllFiles: () => void;
  loadFile: (path: string) => unknown;
  tabForPath: (path: string) => string;
  openTab: (tab: string) => unknown;
  setActive: (tab: string) => void;
}) {
  return (path: string): void => {
    const open = () =>
      batch(() => {
        const tab = input.tabForPath(path);
        input.openTab(tab);
        input.setActive(tab);
      });
    batch(() => {
      input.showAllFiles();
      const loading = input.loadFile(path);
      if (loading instanceof Promise) void loading.then(open, () => {});
      else open();
    });
  };
}
