/*
 * Tests both sides of a service: the provider, which may hold its children back, and the
 * accessors, which look for it from below. Solid redraws as soon as a signal is set, so nothing
 * here waits.
 */
import { createSignal } from "solid-js";
import { render } from "solid-js/web";
import { expect, onTestFinished, test } from "vitest";
import { createSimpleContext } from "./context";

/**
 * The host stays out of the document, as its text is enough. `render` returns its disposer, which
 * runs when the test ends.
 */
function draw(ui: Parameters<typeof render>[0]) {
  const host = document.createElement("div");
  onTestFinished(render(ui, host));
  return host;
}

test("a gated provider shows its children exactly while the service is ready", () => {
  const [ready, setReady] = createSignal(false);
  // Here `ready` is an accessor, which the gate calls; in `Getter` it is a plain boolean read
  // through a getter.
  const Waiting = createSimpleContext({ name: "Waiting", init: () => ({ ready }) });
  const Getter = createSimpleContext({
    name: "Getter",
    init: () => ({
      get ready() {
        return ready();
      },
    }),
  });
  // A service without `ready` counts as ready.
  const AtOnce = createSimpleContext({ name: "AtOnce", init: () => ({ size: 1 }) });
  const Ungated = createSimpleContext({ name: "Ungated", gate: false, init: () => ({ ready }) });

  const host = draw(() => (
    <>
      <Waiting.provider>a</Waiting.provider>
      <Getter.provider>b</Getter.provider>
      <AtOnce.provider>c</AtOnce.provider>
      <Ungated.provider>d</Ungated.provider>
    </>
  ));

  expect(host.textContent).toBe("cd");
  setReady(true);
  expect(host.textContent).toBe("abcd");
  // Children already shown are taken away again.
  setReady(false);
  expect(host.textContent).toBe("cd");
});

test("the accessors find the nearest service, and fail by name or quietly without one", () => {
  const Company = createSimpleContext({
    name: "Company",
    init: (props: { siren: string }) => ({ siren: props.siren }),
  });
  const Siren = () => Company.use().siren;

  const host = draw(() => (
    <Company.provider siren="1">
      <Siren />
      <Company.provider siren="2">
        <Siren />
      </Company.provider>
    </Company.provider>
  ));

  // The inner provider hides the outer one from what is below it.
  expect(host.textContent).toBe("12");
  expect(Company.tryUse()).toBeUndefined();
  expect(Company.use).toThrow("Company context must be used within a context provider");
});
