/*
 * Serves the accounting tools for one company, whose folder is TOLVO_WORKDIR or else the current
 * directory, and exits when its input has ended and the company is disconnected.
 */
import { refreshDaily } from "./changes/refresh-periods";
import { Company } from "./core/company";
import { createServer } from "./server";
import { tools } from "./toolbox";
import { ToolServerTransport } from "./transport";

const company = new Company(process.env.TOLVO_WORKDIR ?? process.cwd());
const server = createServer(tools, company);

server.onclose = () => {
  void company.disconnect().finally(() => process.exit(0));
};
// The transport does not notice that its reader has gone.
process.stdin.once("end", () => void server.close());

refreshDaily(company);
await server.connect(new ToolServerTransport());
