/*
 * Offers a provider's models in a select, with a free text field for providers that allow other
 * names. The chosen name belongs to the parent and travels through model and onChange; the one
 * thing kept here is whether the user asked to type.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Field, TextInput } from "../../../ui/Field";
import { Select } from "../../../ui/Select";
import { type AiModelOption, type AiProvider, modelHintKey } from "../providers";

/**
 * Marks the "other model" option inside the select. It must not equal a real model id, and choose
 * turns it into "" before the parent hears of it.
 */
const CUSTOM_MODEL = "__kvn_custom__";

interface ModelSelectProps {
  provider: AiProvider;
  model: string;
  onChange: (model: string) => void;
  /** Names read from the local server; else the catalogue's models are offered. */
  installed?: readonly string[] | undefined;
}

/** A listed model, or one whose name the user knows. */
export function ModelSelect({ provider, model, onChange, installed = [] }: ModelSelectProps) {
  const { t } = useTranslation();
  const [isTyping, setIsTyping] = useState(false);
  // An empty installed list counts as none, so the catalogue's models are offered then too.
  const options: readonly AiModelOption[] =
    installed.length > 0 ? installed.map((id) => ({ id, label: id })) : provider.models;
  // Comparing by identity works because the installed branch builds a new array. Names read from
  // the server thus get no hint and no "recommended" mark.
  const isDescribed = options === provider.models;
  if (options.length === 0) return null;

  const listed = options.find(({ id }) => id === model);
  // With "foo" as the model and no such option, the text field opens by itself. Right after the
  // user picks the custom option the model is "", which would look like no choice at all; isTyping
  // keeps the field open then, and also while a typed name happens to match a listed one.
  const isCustom = provider.allowCustomModel === true && (isTyping || (model !== "" && !listed));
  // With no model set, the first option is displayed without onChange being called, so the parent
  // still holds "".
  const shown = listed ?? options[0];
  const choose = (chosen: string) => {
    setIsTyping(chosen === CUSTOM_MODEL);
    onChange(chosen === CUSTOM_MODEL ? "" : chosen);
  };
  return (
    <div className="space-y-2">
      <Field
        id={`model-select-${provider.id}`}
        label={t("apiKeySetup.modelLabel")}
        hint={!isCustom && isDescribed && shown && t(modelHintKey(provider.id, shown.id))}
      >
        <Select
          value={isCustom ? CUSTOM_MODEL : shown?.id}
          onChange={(event) => choose(event.target.value)}
        >
          {options.map(({ id, label, isPremium }) => (
            <option key={id} value={id}>
              {label}
              {isDescribed && id === provider.defaultModel && ` · ${t("aiProviders.recommended")}`}
              {isPremium && ` · ${t("aiProviders.premium")}`}
            </option>
          ))}
          {provider.allowCustomModel && (
            <option value={CUSTOM_MODEL}>{t("apiKeySetup.customModelOption")}</option>
          )}
        </Select>
      </Field>
      {isCustom && (
        <div>
          <TextInput
            id={`model-custom-${provider.id}`}
            aria-label={t("apiKeySetup.customModelOption")}
            autoFocus={model === ""}
            autoComplete="off"
            spellCheck={false}
            value={model}
            placeholder={provider.defaultModel}
            onChange={(event) => onChange(event.target.value)}
          />
          <p className="mt-1 text-xs text-muted">
            {t("apiKeySetup.customModelHintPre")} <code>{provider.defaultModel}</code>
            {t("apiKeySetup.customModelHintSuf")}
          </p>
        </div>
      )}
    </div>
  );
}
