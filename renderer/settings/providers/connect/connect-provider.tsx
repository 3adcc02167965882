/*
 * Runs the dialog that connects one provider as a small state machine: signIn holds the state and
 * the body shows the view that fits it. A choice leads to the key form, to the provider's
 * questions, or through a pending request to the browser view; the questions lead back into the
 * same function with their answers. A turn number marks each choice, so that late answers to a
 * dropped one change nothing. The key form and the browser view end in the same completion, which
 * closes the dialog and announces the provider.
 */
import {
  createEffect,
  createResource,
  createSignal,
  Match,
  onCleanup,
  Show,
  Switch,
  untrack,
} from "solid-js";
import type { AuthMethod } from "../../../../platform/agent-server/client";
import { useLanguage } from "../../../foundation/language/context";
import { pause } from "../../../foundation/pause";
import { useDialog } from "../../../kit/dialog/stack";
import { TolvoDialog } from "../../../kit/dialog/tolvo-dialog";
import { Icon } from "../../../kit/icons/icon";
import { ProviderIcon } from "../../../kit/icons/provider-icon";
import { Spinner } from "../../../kit/spinner/spinner";
import { useProviders } from "../../../state/models/providers";
import { useServerSDK, useServerSync } from "../../../sync/bundles/contexts";
import { BackButton } from "../../blocks/back-button";
import { ReadyList } from "../../blocks/ready-list";
import { providerConnected } from "../notices";
import type { ProviderViewProps } from "../view";
import { ApiKeyView } from "./api-key";
import { BrowserView } from "./browser";
import { PromptsView } from "./prompts";
import { type Answers, isMaxPlan, type SignIn, signInError } from "./sign-in";
import "./connect-provider.css";

/** A sign-in never flashes by. */
const LEAST_WAIT_MS = 1_000;

/** Connects one provider: by a key that the agent server keeps, or by a sign-in that it runs. */
export default function DialogConnectProvider(props: ProviderViewProps & { provider: string }) {
  const dialog = useDialog();
  const { t } = useLanguage();
  const { client } = useServerSDK();
  const sync = useServerSync();
  const providers = useProviders();
  const [signIn, setSignIn] = createSignal<SignIn>({ state: "choosing" });
  /** Grows with each choice: answers to an earlier one come too late. */
  let turn = 0;
  // Closing counts as a new turn too, so a request still under way finds its number outdated and
  // sets no state.
  onCleanup(() => {
    turn++;
  });

  const name = () => providers.all().get(props.provider)?.name ?? props.provider;

  // Methods already in the synced store are used as they are; otherwise the server is asked once,
  // and its answer is stored for all providers. A failed request, or an answer without this
  // provider, leaves a single key method, so a key can still be entered.
  const [methods] = createResource<AuthMethod[]>(async () => {
    const known = sync.data.provider_auth[props.provider];
    const all = known ? undefined : await client.provider.auth().catch(() => undefined);
    if (all?.data) sync.set("provider_auth", all.data);
    return (
      known ??
      all?.data?.[props.provider] ?? [{ type: "api", label: t("provider.connect.method.apiKey") }]
    );
  });
  // A lone method is taken without asking. The call is untracked because choose reads reactive
  // values before its first wait; tracked, a change in them would run the effect again and start a
  // second sign-in.
  createEffect(() => {
    if (methods()?.length === 1) untrack(() => void choose(0));
  });
  const method = () => {
    const current = signIn();
    return current.state === "choosing" ? undefined : methods.latest?.[current.index];
  };

  // Can run twice for one method: first without inputs, which stops at the questions if there are
  // some, then with the answers, which goes on to the server. Each run takes a new turn and so
  // outdates the one before.
  async function choose(index: number, inputs?: Answers) {
    const own = ++turn;
    const chosen = methods.latest?.[index];
    // An index without a method lands here as well and gets the key form.
    if (chosen?.type !== "oauth") {
      setSignIn({ state: "key", index });
      return;
    }
    if (chosen.prompts?.length && !inputs) {
      setSignIn({ state: "prompt", index });
      return;
    }
    setSignIn({ state: "pending", index });
    const request = { providerID: props.provider, method: index, ...(inputs && { inputs }) };
    // The clock starts before the request, so the two waits overlap: an answer after 300 ms is
    // shown at 1000 ms, one after 1500 ms at once. A failed request skips the wait and is shown
    // directly.
    const wait = pause(LEAST_WAIT_MS);
    try {
      const { data: authorization } = await client.provider.oauth.authorize(request);
      await wait;
      // Checked only after both waits, since the user may go back during either.
      if (own === turn) setSignIn({ state: "browser", index, authorization });
    } catch (error) {
      fail(own, index, error);
    }
  }

  // Drops the failure of an outdated turn. The browser view's failures arrive with the current
  // turn, because that view has asked isWanted beforehand.
  function fail(own: number, index: number, error: unknown) {
    if (own !== turn) return;
    setSignIn({ state: "failed", index, error: signInError(error, t("common.requestFailed")) });
  }

  async function complete() {
    // A failure here is swallowed: the key or sign-in has been accepted by now, so the dialog
    // still closes and reports success.
    await client.global.dispose().catch(() => {});
    dialog.close();
    providerConnected(t, name());
  }

  // The turn moves first, so a pending request can't bring its view back. From the list of
  // methods, or with a lone method, the way leads to the choice of providers; a list of one would
  // offer nothing to choose.
  function goBack() {
    turn++;
    if (signIn().state === "choosing" || methods.latest?.length === 1)
      props.open({ kind: "select" });
    else setSignIn({ state: "choosing" });
  }

  // One element serves both fallbacks below. It can stand in only one place at a time, which holds
  // because the Switch exists only once the Show has its list.
  const waiting = (
    <p class="connect-provider-status">
      <Spinner />
      {t("provider.connect.status.inProgress")}
    </p>
  );

  // The pending state has no Match of its own and so falls to the waiting line. A chosen method is
  // turned into its index by identity, so the options must be the very objects of the list.
  return (
    <TolvoDialog
      title={
        <span class="connect-provider-title">
          <ProviderIcon id={props.provider} />
          {isMaxPlan(props.provider, method())
            ? t("provider.connect.title.anthropicProMax")
            : t("provider.connect.title", { provider: name() })}
        </span>
      }
      variant="form"
      fit
      leading={<BackButton label={t("common.goBack")} onClick={goBack} />}
    >
      <div class="connect-provider">
        <Show when={methods.latest} fallback={waiting}>
          {(list) => (
            <Switch fallback={waiting}>
              <Match when={signIn().state === "choosing"}>
                <p>{t("provider.connect.selectMethod", { provider: name() })}</p>
                <ReadyList<AuthMethod>
                  items={list()}
                  key={({ label }) => label}
                  onSelect={(chosen) => void choose(list().indexOf(chosen))}
                >
                  {({ type, label }) =>
                    type === "api" ? t("provider.connect.method.apiKey") : label
                  }
                </ReadyList>
              </Match>
              <Match when={signIn().state === "key"}>
                <ApiKeyView provider={props.provider} name={name()} onStored={complete} />
              </Match>
              <Match when={stateOf(signIn(), "prompt")}>
                {(prompt) => (
                  <PromptsView
                    prompts={method()?.prompts ?? []}
                    onAnswered={(answers) => void choose(prompt().index, answers)}
                  />
                )}
              </Match>
              <Match when={stateOf(signIn(), "browser")}>
                {(browser) => (
                  <BrowserView
                    provider={props.provider}
                    name={name()}
                    index={browser().index}
                    label={method()?.label ?? ""}
                    authorization={browser().authorization}
                    isWanted={(
                      (own) => () =>
                        own === turn
                    )(turn)}
                    onDone={complete}
                    onFailed={(error) => fail(turn, browser().index, error)}
                  />
                )}
              </Match>
              <Match when={stateOf(signIn(), "failed")}>
                {(failed) => (
                  <p class="connect-provider-status" data-tone="critical" role="alert">
                    <Icon name="circle-ban-sign" />
                    {t("provider.connect.status.failed", { error: failed().error })}
                  </p>
                )}
              </Match>
            </Switch>
          )}
        </Show>
      </div>
    </TolvoDialog>
  );
}

/**
 * Gives the state with its own fields, or undefined, so a Match can both test it and pass it on.
 * The cast is needed because TypeScript doesn't narrow the union by a generic state.
 */
const stateOf = <State extends SignIn["state"]>(signIn: SignIn, state: State) =>
  signIn.state === state ? (signIn as Extract<SignIn, { state: State }>) : undefined;
