/*
 * Shows two screens for when the app can't go on: the error page with a made failure, and the
 * connection error inside a provider with made servers. The callbacks do nothing.
 */
import { ConnectionError } from "../../app/connection-gate/connection-gate";
import { ErrorPage } from "../../app/error-page/error-page";
import type { ServerConnection } from "../../sync/connections/connection";
import { ServerProvider } from "../../sync/connections/context";
import type { Section } from "../section";
import "./ways-out.css";

/**
 * Nests three levels, the innermost a plain object and not an Error, so the page is given both
 * kinds of cause.
 */
const failure = new Error("La base de données de l’entreprise 552 081 317 ne répond pas", {
  cause: new Error("connect ECONNREFUSED 127.0.0.1:54317", {
    cause: {
      name: "APIError",
      data: { message: "Délai dépassé", statusCode: 504, isRetryable: true },
    },
  }),
});

/**
 * The first address is also the default server below, and the two have to match; the second server
 * has no display name.
 */
const servers: ServerConnection[] = [
  { type: "http", http: { url: "http://127.0.0.1:4096" }, displayName: "Serveur local" },
  { type: "http", http: { url: "https://compta.atelier-morel.fr" } },
];

function WaysOut() {
  return (
    <>
      <h2>A screen failed</h2>
      <div class="ways-out">
        <ErrorPage error={failure} />
      </div>
      <h2>The server can’t be reached</h2>
      <div class="ways-out">
        <ServerProvider servers={servers} defaultServer="http://127.0.0.1:4096">
          <ConnectionError onRetry={() => {}} onServerSelected={() => {}} />
        </ServerProvider>
      </div>
    </>
  );
}

export default { title: "Ways out", component: WaysOut } satisfies Section;
