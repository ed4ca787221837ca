import { useStore } from 'zustand';
import type { MediaInputs } from './mediaInputs';

/** What is entered for the plugin, and how it is changed. */
export function useMediaInputs(inputs: MediaInputs) {
  const entered = useStore(inputs.state);
  const { setPrompt, setDropdown, setTransparentBackground, removeReference } = inputs;
  const { addReferencesAt, addOutputReference, applyEntryInputs } = inputs;
  return {
    ...entered,
    referenceCount: entered.references.filter(Boolean).length,
    isReadingReferences: entered.readings.length > 0,
    setPrompt,
    setDropdown,
    setTransparentBackground,
    removeReference,
    addReferencesAt,
    addOutputReference,
    applyEntryInputs,
  };
}
