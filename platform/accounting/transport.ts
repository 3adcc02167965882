import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import type { JSONRPCMessage } from "@modelcontextprotocol/sdk/types.js";
import { inAscii, passedOn } from "../passed-on";

/** Writes answers that nobody reads on their way ahead of their messages. */
export class ToolServerTransport extends StdioServerTransport {
  override send(message: JSONRPCMessage): Promise<void> {
    if (!("result" in message && message.result._meta?.[passedOn.field])) {
      return super.send(message);
    }
    const { structuredContent, ...result } = message.result;
    const { cells, ...others } = structuredContent as { readonly cells?: readonly unknown[] };
    const write = (text: string) => process.stdout.write(text, "latin1");
    write(`${passedOn.mark}{`);
    // A column may be long: together they would be copied once more.
    for (const [index, column] of (cells ?? []).entries()) {
      write(index === 0 ? '"cells":[' : ",");
      write(inAscii(column));
    }
    write(cells?.length ? "]," : "");
    write(`${inAscii(others).slice(1)}\n`);
    return super.send({ ...message, result });
  }
}
