const statuses = {
  BadRequestError: 400,
  ProviderModelNotFoundError: 400,
  ProviderAuthError: 400,
  ProviderInitError: 400,
  ConfigInvalidError: 400,
  ConfigJsonError: 400,
  ConfigFrontmatterError: 400,
  UnauthorizedError: 401,
  ForbiddenError: 403,
  NotFoundError: 404,
  BusyError: 409,
  MCPFailed: 500,
  UnknownError: 500,
} as const;

/** A refusal that reaches the page as `{name, data}`; its message is read by people. */
export class RequestError extends Error {
  override readonly name: keyof typeof statuses;

  constructor(
    name: keyof typeof statuses,
    message: string,
    readonly details: Record<string, unknown> = {},
  ) {
    super(message);
    this.name = name;
  }

  get status(): number {
    return statuses[this.name];
  }

  get body(): { name: string; data: Record<string, unknown> } {
    return { name: this.name, data: { message: this.message, ...this.details } };
  }
}

/** What a person can do something about, told in words for them. */
export function asRequestError(error: unknown): RequestError | undefined {
  if (error instanceof RequestError) return error;
  const code = error instanceof Error && "code" in error ? error.code : undefined;
  return code === "ENOSPC" || code === "SQLITE_FULL"
    ? new RequestError("UnknownError", "Le disque est plein. Libérez de la place, puis réessayez.")
    : undefined;
}
