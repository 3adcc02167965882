import { spawn } from "node:child_process";
import { once } from "node:events";
import { findProgram } from "./project.mjs";

/**
 * A screen of its own for programs that open windows, so that neither a person's screen nor
 * another program disturbs them. Undefined where none can be made.
 */
export async function startScreen() {
  if (!findProgram("Xvfb")) return undefined;
  const server = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1440x900x24"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const stop = () => {
    server.kill();
  };
  process.on("exit", stop);
  const [number] = await once(server.stdout, "data");
  return { display: `:${String(number).trim()}`, stop };
}
