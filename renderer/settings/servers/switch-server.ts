import { useNavigate } from "@solidjs/router";
import { useGlobal } from "../../sync/bundles/global";
import { ServerConnection } from "../../sync/connections/connection";
import { useServer } from "../../sync/connections/context";

/** Takes the window to another server, unless that one is known to be down; tells whether it goes. */
export function useSwitchServer(): (connection: ServerConnection) => boolean {
  const server = useServer();
  const { servers } = useGlobal();
  const navigate = useNavigate();
  return (connection) => {
    const key = ServerConnection.key(connection);
    if (servers.health[key]?.healthy === false) return false;
    navigate("/");
    // The old server's pages leave before everything below is built anew for the other one.
    setTimeout(() => server.setActive(key));
    return true;
  };
}
