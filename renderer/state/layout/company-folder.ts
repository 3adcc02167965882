/** The company whose working folder a path is: its last segment is then a SIREN. */
export const getSirenFromWorktree = (path: string): string | undefined =>
  /(?:^|[/\\])(\d{9})[/\\]?$/.exec(path)?.[1];

export const isCompanyWorktreePath = (path: string) => getSirenFromWorktree(path) !== undefined;
