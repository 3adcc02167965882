/*
 * Wraps the bridge's file dialogs and its opening of paths, adding default titles and, on Windows
 * with WSL enabled, path conversion. What the user picks is put into the Linux form on its way to
 * the page, and `openPath` turns a path back into the Windows form. Elsewhere paths pass
 * unchanged.
 */
import type { ShellApi } from "../../../bridge/api";
import type { PickedPaths } from "../../../bridge/shell";
import { t } from "../language/desktop";
import { ACCEPTED_FILE_EXTENSIONS } from "./accepted-files";
import type { Platform } from "./platform";

type Pickers = Pick<
  Platform,
  "openDirectoryPickerDialog" | "openFilePickerDialog" | "saveFilePickerDialog" | "openPath"
>;

/** Dialogs and paths; where agents run inside WSL, paths change form on their way. */
export function createPickers(api: ShellApi, os: Platform["os"]): Pickers {
  // The configuration is asked for at each call, and failing to read it counts as off.
  const wslEnabled = async () => {
    if (os !== "windows") return false;
    return api.getWslConfig().then(
      ({ enabled }) => enabled,
      () => false,
    );
  };

  // An empty or failed conversion gives the path back, so one bad entry does not lose the others
  // picked with it.
  const convert = (path: string, form: "windows" | "linux") =>
    api.wslPath(path, form).then(
      (converted) => converted || path,
      () => path,
    );

  async function toLinux<Picked extends PickedPaths>(picked: Picked): Promise<Picked> {
    // An empty pick returns here before the WSL configuration is asked for.
    if (!picked || !(await wslEnabled())) return picked;
    const paths = Array.isArray(picked)
      ? await Promise.all(picked.map((path) => convert(path, "linux")))
      : await convert(picked, "linux");
    return paths as Picked;
  }

  return {
    async openDirectoryPickerDialog(options = {}) {
      // The dialog starts in the Linux home; without WSL, or if that home is not found, no default
      // path is given.
      const home = (await wslEnabled()) && api.wslPath("~", "windows").catch(() => undefined);
      const picked = await api.openDirectoryPicker({
        multiple: options.multiple ?? false,
        title: options.title ?? t("desktop.dialog.chooseFolder"),
        defaultPath: (await home) || undefined,
      });
      return toLinux(picked);
    },
    async openFilePickerDialog(options = {}) {
      const picked = await api.openFilePicker({
        multiple: options.multiple ?? false,
        title: options.title ?? t("desktop.dialog.chooseFile"),
        extensions: options.extensions ?? ACCEPTED_FILE_EXTENSIONS,
        directories: options.directories,
        defaultPath: options.defaultPath,
      });
      return options.nativePath ? picked : toLinux(picked);
    },
    async saveFilePickerDialog(options = {}) {
      const title = options.title ?? t("desktop.dialog.saveFile");
      return toLinux(await api.saveFilePicker({ title, defaultPath: options.defaultPath }));
    },
    async openPath(path, application) {
      if (os !== "windows") return api.openPath(path, application);
      const program = application && (await api.resolveAppPath(application).catch(() => null));
      const native = (await wslEnabled()) ? await convert(path, "windows") : path;
      // An application that could not be resolved is left out, and the path is opened without one.
      return api.openPath(native, program || undefined);
    },
  };
}
