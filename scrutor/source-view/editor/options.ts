/*
 * Holds the parts of an editor's setup that can be exchanged later, and turns two settings into
 * such exchanges. An editor must be created with `noOptions`; after that, the effects can be
 * dispatched to it.
 */
import { closeBrackets, closeBracketsKeymap } from '@codemirror/autocomplete';
import { Compartment, type StateEffect } from '@codemirror/state';
import { keymap } from '@codemirror/view';
import { settings } from '../../foundation/settings/settings.ts';
import { visibleWhitespace } from './marks/whitespace.ts';

/** What can be changed while an editor lives. */
export const options = {
  syntax: new Compartment(),
  wrapping: new Compartment(),
  indentation: new Compartment(),
  brackets: new Compartment(),
  whitespace: new Compartment(),
  readOnly: new Compartment(),
  history: new Compartment(),
};

/**
 * Empty places for the compartments: reconfiguring one that isn't part of the state changes
 * nothing.
 */
export const noOptions = Object.values(options).map(option => option.of([]));

/**
 * Settings are read at the call, so later changes need another call and dispatch.
 */
export function optionsFromSettings(): StateEffect<unknown>[] {
  const closesBrackets = settings.textEditorBracketMatching.get();
  const showsWhitespace = settings.showWhitespacesInEditor.get();
  return [
    options.brackets.reconfigure(closesBrackets ? [closeBrackets(), keymap.of(closeBracketsKeymap)] : []),
    options.whitespace.reconfigure(showsWhitespace ? visibleWhitespace : []),
  ];
}
