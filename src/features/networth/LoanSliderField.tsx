import { SliderField, type SliderFieldProps } from "../../ui/SliderField";
import { TypedSliderField } from "../../ui/TypedSliderField";

interface LoanSliderFieldProps extends Omit<SliderFieldProps, "typedField" | "children"> {
  /** The value, which isn't a number while the typed text can't be read, can be typed too. */
  editable?: boolean | undefined;
  unit?: string | undefined;
}

export function LoanSliderField({ editable = false, unit, ...slider }: LoanSliderFieldProps) {
  return editable ? <TypedSliderField {...slider} unit={unit} /> : <SliderField {...slider} />;
}
