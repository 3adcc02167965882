/** The addresses that a window showed, oldest first. */
interface TitlebarHistory {
  readonly stack: readonly string[];
  readonly index: number;
  /** A step that was started and whose arrival is awaited. */
  readonly action?: "back" | "forward" | undefined;
}

const LONGEST = 100;

export const emptyHistory: TitlebarHistory = { stack: [], index: 0 };

/** What lay ahead is forgotten, and so are the oldest addresses. */
function pushPath({ stack, index }: TitlebarHistory, path: string): TitlebarHistory {
  const shown = [...stack.slice(0, index + 1), path].slice(-LONGEST);
  return { stack: shown, index: shown.length - 1 };
}

/** Takes in what the window shows now; the same record when nothing changed. */
export function applyPath(history: TitlebarHistory, path: string): TitlebarHistory {
  const { stack, index, action } = history;
  // The start page stands before whatever a window opens on, so that one can always go back to it.
  if (stack.length === 0) {
    const first = path === "/" ? ["/"] : ["/", path];
    return { stack: first, index: first.length - 1 };
  }
  // A step that landed elsewhere, after a redirect, counts as arrived where it aimed.
  if (action) return { stack, index };
  if (path === stack[index]) return history;
  // The start page leads on to the company: that forgets nothing of what lies ahead.
  if (path === stack[index + 1]) return { stack, index: index + 1 };
  return pushPath(history, path);
}

export interface HistoryStep {
  readonly history: TitlebarHistory;
  readonly to: string;
}

function step(
  { stack, index }: TitlebarHistory,
  by: -1 | 1,
  action: "back" | "forward",
): HistoryStep | undefined {
  const to = stack[index + by];
  return to ? { history: { stack, index: index + by, action }, to } : undefined;
}

export const backPath = (history: TitlebarHistory) => step(history, -1, "back");
export const forwardPath = (history: TitlebarHistory) => step(history, 1, "forward");
