/*
 * Registers a tab that draws nothing itself and inherits its behaviour from `ProjectTabBase`.
 */
import { Component } from '@angular/core';
import { ProjectTabBase } from '../project-tab.base';

@Component({ selector: 'app-client-project-invoice', template: '' })
export class ClientProjectInvoiceComponent extends ProjectTabBase {}
