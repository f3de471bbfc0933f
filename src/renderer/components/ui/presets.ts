// The looks of the controls as class names, for an element that cannot be one of the components.

import { buttonClass } from "./button";
import { SMALL_FIELD } from "./field";

export const btnCls = buttonClass({ size: "sm" });
export const selectClsXs = `field w-auto ${SMALL_FIELD}`;
export const formInputCls = "field";
export const formCardCls = "card flex flex-col gap-3 p-4";
