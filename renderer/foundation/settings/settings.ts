/** The user's preferences of a window, as they are stored. */
export interface Settings {
  general: {
    autoSave: boolean;
    releaseNotes: boolean;
    followup: "steer" | "queue";
    showFileTree: boolean;
    showNavigation: boolean;
    showSearch: boolean;
    showStatus: boolean;
    showTerminal: boolean;
    showReasoningSummaries: boolean;
    shellToolPartsExpanded: boolean;
    editToolPartsExpanded: boolean;
    showSessionProgressBar: boolean;
    showCustomAgents: boolean;
    /**
     * Optional and left out of defaultSettings, so it reads as undefined until it is set.
     */
    newLayoutDesigns?: boolean;
  };
  appearance: { fontSize: number; mono: string; sans: string; terminal: string };
  /** Custom shortcuts by command id; "none" takes a command's shortcut away. */
  keybinds: Record<string, string>;
  permissions: { autoApprove: boolean };
  /**
   * Independent of the switches under sounds: by default permissions is off here while
   * permissionsEnabled is on there.
   */
  notifications: { agent: boolean; permissions: boolean; errors: boolean };
  /**
   * Each sound keeps its switch apart from its name, so turning one off doesn't lose which was
   * chosen.
   */
  sounds: {
    agentEnabled: boolean;
    agent: string;
    permissionsEnabled: boolean;
    permissions: string;
    errorsEnabled: boolean;
    errors: string;
  };
}

/**
 * The type makes every required field appear here, so a field added to Settings doesn't compile
 * until it has a default. Automatic approval starts switched off.
 */
export const defaultSettings: Settings = {
  general: {
    autoSave: true,
    releaseNotes: true,
    followup: "steer",
    showFileTree: false,
    showNavigation: false,
    showSearch: false,
    showStatus: false,
    showTerminal: false,
    showReasoningSummaries: false,
    shellToolPartsExpanded: false,
    editToolPartsExpanded: false,
    showSessionProgressBar: true,
    showCustomAgents: false,
  },
  appearance: { fontSize: 14, mono: "", sans: "", terminal: "" },
  keybinds: {},
  permissions: { autoApprove: false },
  notifications: { agent: true, permissions: false, errors: false },
  sounds: {
    agentEnabled: true,
    agent: "taptones-01",
    permissionsEnabled: true,
    permissions: "taptones-02",
    errorsEnabled: true,
    errors: "nope-03",
  },
};
