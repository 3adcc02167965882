type Trigger = (commandId: string) => void;

let menuTrigger: Trigger | undefined;

/** Commands chosen in the system's menu go to the shell that is mounted. */
export function setMenuTrigger(trigger: Trigger) {
  menuTrigger = trigger;
}

export const triggerMenuCommand = (commandId: string) => menuTrigger?.(commandId);
