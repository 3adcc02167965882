/*
 * Draws a ring that fills with a percentage: two circles share one radius, and the upper one is a
 * single dash as long as the circumference, shifted back by the part still missing.
 */
import { type ComponentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./progress-circle.css";

interface ProgressCircleProps extends Omit<ComponentProps<"svg">, "children"> {
  percentage?: number | undefined;
  size?: number | undefined;
  strokeWidth?: number | undefined;
}

export function ProgressCircle(props: ProgressCircleProps) {
  const [local, rest] = splitProps(props, [
    "percentage",
    "size",
    "strokeWidth",
    "class",
    "classList",
  ]);
  // Zero falls back to the default too, not just undefined.
  const size = () => local.size || 16;
  const stroke = () => local.strokeWidth || 3;
  // A stroke is centred on its path, so half of it is taken off to stay within the 16-unit box:
  // width 3 gives 6.5. `size` scales the box and leaves this untouched.
  const radius = () => 8 - stroke() / 2;
  const length = () => 2 * Math.PI * radius();
  // Clamped to 0 through 1, so 140 draws a full ring and -5 an empty one.
  const share = () => Math.min(Math.max(local.percentage ?? 0, 0), 100) / 100;
  return (
    <svg
      aria-hidden="true"
      {...rest}
      width={size()}
      height={size()}
      viewBox="0 0 16 16"
      fill="none"
      data-component="progress-circle"
      classList={mergedClasses(local)}
    >
      <circle
        data-slot="progress-circle-background"
        cx="8"
        cy="8"
        r={radius()}
        stroke-width={stroke()}
      />
      <circle
        data-slot="progress-circle-progress"
        cx="8"
        cy="8"
        r={radius()}
        stroke-width={stroke()}
        stroke-dasharray={String(length())}
        stroke-dashoffset={length() * (1 - share())}
      />
    </svg>
  );
}
