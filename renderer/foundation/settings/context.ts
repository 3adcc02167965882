/*
 * Keeps the user's settings in one persisted store and gives the page typed accessors and setters
 * for them, group by group. `fields` generates these pairs from the defaults, and the object that
 * `init` returns regroups them, renames the font members and pins a few settings to fixed values.
 * Two effects act beside it: one writes the font variables on the document's root, the other
 * replaces an old follow-up mode once the settings are ready.
 */
import { type Accessor, createEffect } from "solid-js";
import { createStore, produce } from "solid-js/store";
import { createSimpleContext } from "../../kit/context";
import { persisted } from "../storage/persisted";
import { withoutNulls } from "../storage/stored-value";
import { monoFontFamily, sansFontFamily } from "./fonts";
import { defaultSettings, type Settings } from "./settings";

type Capitalised<Field extends string> = `set${Capitalize<Field>}`;

/** One accessor and one setter for each field: `autoSave` and `setAutoSave`. */
type Fields<Group> = {
  [Field in keyof Group & string]-?: Accessor<NonNullable<Group[Field]>>;
} & {
  [Field in keyof Group & string as Capitalised<Field>]: (value: NonNullable<Group[Field]>) => void;
};

const setterName = (field: string) => `set${field[0]?.toUpperCase()}${field.slice(1)}`;

export const { provider: SettingsProvider, use: useSettings } = createSimpleContext({
  name: "Settings",
  gate: false,
  init: () => {
    // The defaults are cloned because store setters change the object underneath, while `fields`
    // still reads `defaultSettings` for its fallbacks.
    const [settings, setSettings, , ready] = persisted(
      { key: "settings.v3", migrate: withoutNulls, isLive: true },
      createStore<Settings>(structuredClone(defaultSettings)),
    );

    function fields<Name extends Exclude<keyof Settings, "keybinds">>(name: Name) {
      // Names come from the defaults, so a field without an entry there gets no accessor. A stored
      // null or undefined falls back to the default, while false, 0 and an empty text are kept.
      const members = Object.entries(defaultSettings[name]).flatMap(([field, fallback]) => [
        [field, () => (settings[name] as Record<string, unknown>)?.[field] ?? fallback],
        [
          setterName(field),
          (value: unknown) =>
            setSettings(
              produce((draft) => {
                (draft[name] as unknown as Record<string, unknown>)[field] = value;
              }),
            ),
        ],
      ]);
      return Object.fromEntries(members) as Fields<Settings[Name]>;
    }

    const general = fields("general");
    const appearance = fields("appearance");
    const notifications = fields("notifications");

    // A blank name is stored as an empty text; any other is stored untrimmed.
    const setFont = (field: "mono" | "sans" | "terminal") => (font: string) =>
      setSettings("appearance", field, font.trim() ? font : "");

    // While the stored `newLayoutDesigns` is off, the part counts as shown whatever its own
    // setting says.
    const shown = (show: Accessor<boolean>) => () => !settings.general.newLayoutDesigns || show();

    createEffect(() => {
      const { style } = document.documentElement;
      style.setProperty("--font-family-mono", monoFontFamily(appearance.mono()));
      style.setProperty("--font-family-sans", sansFontFamily(appearance.sans()));
    });

    createEffect(() => {
      // Older releases could queue follow-ups; this one always steers.
      if (ready() && settings.general.followup === "queue") {
        // This write makes the condition false, so the effect settles after it.
        setSettings("general", "followup", "steer");
      }
    });

    return {
      ready,
      get current() {
        return settings;
      },
      general: {
        ...general,
        // These four must follow the spread, whose generated accessors and setters they replace.
        followup: () => "steer" as const,
        setFollowup: (_mode: Settings["general"]["followup"]) => general.setFollowup("steer"),
        newLayoutDesigns: () => false,
        setNewLayoutDesigns: (_on: boolean) => {},
      },
      visibility: {
        fileTree: shown(general.showFileTree),
        search: shown(general.showSearch),
        status: shown(general.showStatus),
        customAgents: shown(general.showCustomAgents),
      },
      appearance: {
        fontSize: appearance.fontSize,
        setFontSize: appearance.setFontSize,
        font: appearance.mono,
        setFont: setFont("mono"),
        uiFont: appearance.sans,
        setUIFont: setFont("sans"),
        terminalFont: appearance.terminal,
        setTerminalFont: setFont("terminal"),
      },
      keybinds: {
        get: (action: string): string | undefined => settings.keybinds[action],
        set: (action: string, shortcut: string) => setSettings("keybinds", action, shortcut),
        reset: (action: string) =>
          setSettings(
            "keybinds",
            produce((keybinds) => {
              delete keybinds[action];
            }),
          ),
        resetAll: () =>
          setSettings(
            produce((draft) => {
              // Assigned inside `produce`, because an empty object passed to the setter would be
              // merged and remove nothing.
              draft.keybinds = {};
            }),
          ),
      },
      permissions: fields("permissions"),
      notifications: {
        ...notifications,
        // Reported as off, and stored as off whatever the caller asks for.
        permissions: () => false,
        setPermissions: (_on: boolean) => notifications.setPermissions(false),
      },
      sounds: fields("sounds"),
    };
  },
});
