import { normalizeServerUrl, type ServerConnection } from "../../sync/connections/connection";

/** What is typed about a server. */
export interface ServerFormValues {
  readonly url: string;
  readonly name: string;
  readonly username: string;
  readonly password: string;
}

export type HttpConnection = Extract<ServerConnection, { type: "http" }>;

/** The user name that servers have unless told otherwise. */
const DEFAULT_USERNAME = "ferrolin";

export const emptyForm: ServerFormValues = {
  url: "",
  name: "",
  username: DEFAULT_USERNAME,
  password: "",
};

export const formOf = ({ http, displayName = "" }: HttpConnection): ServerFormValues => ({
  url: http.url,
  name: displayName,
  username: http.username ?? "",
  password: http.password ?? "",
});

/** The connection as it is stored, or nothing without an address. */
export function connectionOf(form: ServerFormValues, isNew: boolean): HttpConnection | undefined {
  const url = normalizeServerUrl(form.url);
  if (!url) return undefined;
  const { username, password } = form;
  const displayName = form.name.trim();
  // The name that the form proposed means nothing without a password.
  const hasUser = username && (password || !isNew);
  return {
    type: "http",
    ...(displayName && { displayName }),
    http: { url, ...(hasUser && { username }), ...(password && { password }) },
  };
}

export const saysTheSame = (a: HttpConnection, b: HttpConnection) =>
  JSON.stringify(formOf(a)) === JSON.stringify(formOf(b));

/** Whether an address being typed may already be one. */
export function looksComplete(url: string): boolean {
  const host =
    normalizeServerUrl(url)
      ?.replace(/^https?:\/\//, "")
      .split("/")[0] ?? "";
  return /localhost|[.:]/.test(host);
}
