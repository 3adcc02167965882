import { expect, test } from "vitest";
import { openState } from "../../state/testing/open-state";
import { useServer } from "../connections/context";
import { useGlobal } from "./global";

test("a server whose password was changed is called with the new one", async () => {
  const passwords: string[] = [];
  const { state, close } = await openState({
    providers: [],
    use: () => ({ server: useServer(), global: useGlobal() }),
    answers: {
      "path.get": (_, headers) => {
        const [, login = ""] = headers.get("authorization")?.split(" ") ?? [];
        passwords.push(atob(login).split(":")[1] ?? "");
        return {};
      },
    },
  });
  const ask = async (password: string) => {
    state.server.add({ type: "http", http: { url: "http://bureau:4096", password } });
    const { current } = state.server;
    if (current) await state.global.createServerCtx(current).sdk.client.path.get();
    return passwords.at(-1);
  };
  expect([await ask("old"), await ask("new")]).toEqual(["old", "new"]);
  close();
});
