/*
 * Checks that `patientFetch` outlasts a header timeout that stops a plain `fetch`, with both calls
 * made to the same slow local server.
 */
import { createServer } from "node:http";
import { Agent, getGlobalDispatcher, setGlobalDispatcher } from "undici";
import { expect, test } from "vitest";
import { patientFetch } from "./patient-fetch";

test("an answer that begins after the platform's limit still comes", async () => {
  const usual = getGlobalDispatcher();
  const limit = 100;
  setGlobalDispatcher(new Agent({ headersTimeout: limit }));
  const server = createServer((_request, response) => {
    // The answer starts after 20 × 100 = 2,000 ms, well past the limit of 100 ms.
    setTimeout(() => response.end("Bonjour"), 20 * limit);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  const url = `http://127.0.0.1:${typeof address === "object" && address?.port}`;
  const [impatient, patient] = await Promise.allSettled([fetch(url), patientFetch(url)]);
  expect(impatient.status).toBe("rejected");
  expect(patient.status === "fulfilled" && (await patient.value.text())).toBe("Bonjour");
  // The dispatcher is global, so later requests would inherit the short limit.
  setGlobalDispatcher(usual);
  server.close();
});
