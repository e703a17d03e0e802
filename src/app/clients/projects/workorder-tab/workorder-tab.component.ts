/*
 * Gives the tab its selector and an empty template; ProjectTabBase supplies the rest.
 */
import { Component } from '@angular/core';
import { ProjectTabBase } from '../project-tab.base';

@Component({ selector: 'app-client-project-workorder', template: '' })
export class ClientProjectWorkorderComponent extends ProjectTabBase {}
