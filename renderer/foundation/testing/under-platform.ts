/*
 * Lets tests run code that needs a platform without drawing a real screen. `desktopWith` builds a
 * platform over a plain record, and `underPlatform` runs a function inside the provider and hands
 * back its result synchronously. The record stays the caller's own, so a test can fill it
 * beforehand and look into it afterwards.
 */
import { createComponent, createRoot } from "solid-js";
import { changedText, type StoredChange } from "../../../bridge/stored-changes";
import { PlatformProvider } from "../platform/context";
import type { Platform } from "../platform/platform";

/** A desktop that keeps texts in memory and answers later, as the real one does. */
export function desktopWith(items: Record<string, string>): Platform {
  // All stores share the one record, under keys such as `default.dat:theme`.
  const storage = (name = "default.dat") => ({
    getItem: async (key: string) => items[`${name}:${key}`] ?? null,
    setItem: async (key: string, text: string) => {
      items[`${name}:${key}`] = text;
    },
    changeItem: async (key: string, changes: StoredChange[], whole: () => string) => {
      const item = `${name}:${key}`;
      // `whole` is called only if the changes give no text, so a caller can leave the full text
      // unbuilt until then.
      items[item] = changedText(items[item] ?? null, changes) ?? whole();
    },
    removeItem: async (key: string) => {
      delete items[`${name}:${key}`];
    },
  });
  const books = { dbReady: () => undefined, isFurnished: () => true };
  return { platform: "desktop", storage, ...books } as unknown as Platform;
}

/** Runs code where a component would run, below a platform. */
export function underPlatform<Result>(value: Platform, run: () => Result): Result {
  // A list rather than a variable, since `run` may rightly return `undefined`; its length tells
  // whether, and how often, it ran.
  const results: Result[] = [];
  createRoot(() => {
    const screen = () => {
      results.push(run());
      return null;
    };
    // A getter, as Solid compiles children: the screen is created when the provider reads it,
    // inside the context. Created beforehand, it would not find the platform.
    const children = { get: () => createComponent(screen, {}) };
    const drawn: unknown = createComponent(
      PlatformProvider,
      Object.defineProperty({ value }, "children", children),
    );
    // A provider may hand back an accessor, whose content is read by calling it.
    if (typeof drawn === "function") drawn();
  });
  const [result] = results;
  if (results.length !== 1) throw new Error("Nothing was drawn.");
  return result as Result;
}
