/** Whether somebody looks something up in another window: the field stays the one that is typed in. */
export const isWindowLeft = ({ currentTarget }: FocusEvent) =>
  document.activeElement === currentTarget;
