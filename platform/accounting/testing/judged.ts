/*
 * Importing this judges all open books after each test.
 */
import { afterEach } from "vitest";
import { judgeOpenBooks } from "./judge";

afterEach(judgeOpenBooks);
