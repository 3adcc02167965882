import { MetaProvider } from "@solidjs/meta";
import { QueryClient, QueryClientProvider } from "@tanstack/solid-query";
import { type Component, ErrorBoundary, type JSX, lazy, type ParentProps } from "solid-js";
import { HighlightsProvider } from "../chrome/release-notes/highlights";
import { CommandProvider } from "../foundation/commands/context";
import { FileComponentProvider } from "../foundation/file-component";
import { LanguageProvider, UiI18nBridge } from "../foundation/language/context";
import type { Locale } from "../foundation/language/locales";
import { SettingsProvider } from "../foundation/settings/context";
import { DialogProvider } from "../kit/dialog/stack";
import { Font } from "../kit/fonts/font";
import { AppLayout } from "../layout/layout";
import { LayoutProvider } from "../state/layout/context";
import { ModelsProvider } from "../state/models/context";
import { NotificationProvider } from "../state/notifications/context";
import { PermissionProvider } from "../state/permissions/context";
import { ServerSDKProvider, ServerSyncProvider } from "../sync/bundles/contexts";
import { ThemeProvider } from "../theme/context";
import { MarkedProvider } from "../viewers/markdown/context";
import { ErrorPage } from "./error-page/error-page";

/*
 * The services of a window. In each list the outermost comes first: a service may use those before it.
 * What a single route needs stands in that route's own module, which loads with it.
 */

type Providers = readonly Component<ParentProps>[];

/** For every screen, the ones that wait for a server included. */
const baseProviders: Providers = [
  QueryProvider,
  DialogProvider,
  MarkedProvider,
  FileViewerProvider,
];

/** Around every route, once the server answers. */
const shellProviders: Providers = [
  ServerSDKProvider,
  ServerSyncProvider,
  SettingsProvider,
  PermissionProvider,
  LayoutProvider,
  NotificationProvider,
  ModelsProvider,
  CommandProvider,
  HighlightsProvider,
  AppLayout,
];

function Nested(props: ParentProps<{ providers: Providers }>) {
  const nest = ([Provider, ...inner]: Providers): JSX.Element =>
    Provider ? <Provider>{nest(inner)}</Provider> : props.children;
  return nest(props.providers);
}

function QueryProvider(props: ParentProps) {
  const client = new QueryClient();
  return <QueryClientProvider client={client}>{props.children}</QueryClientProvider>;
}

const File = lazy(async () => ({ default: (await import("../viewers/file/file")).File }));

function FileViewerProvider(props: ParentProps) {
  return <FileComponentProvider component={File}>{props.children}</FileComponentProvider>;
}

/** What every screen of a window stands on, the error page included. */
export function AppBaseProviders(props: ParentProps<{ locale?: Locale }>) {
  return (
    <MetaProvider>
      <Font />
      <ThemeProvider
        defaultTheme="tolvo"
        onThemeApplied={(_theme, mode) => void window.api.setTitlebar({ mode })}
      >
        <LanguageProvider locale={props.locale}>
          <UiI18nBridge>
            <ErrorBoundary fallback={(error) => <ErrorPage error={error} />}>
              <Nested providers={baseProviders}>{props.children}</Nested>
            </ErrorBoundary>
          </UiI18nBridge>
        </LanguageProvider>
      </ThemeProvider>
    </MetaProvider>
  );
}

export function AppShellProviders(props: ParentProps) {
  return <Nested providers={shellProviders}>{props.children}</Nested>;
}
