#pragma once

#include "KestovanLoader/LoaderModel.h"
#include "KestovanLoader/LoaderView.h"
#include "StudioPrograms/OnScreen.h"

// The portable loader, started from the drive that it lies on.
class Ostrelle {
public:
    explicit Ostrelle(OnScreen &place);
    ~Ostrelle();

    LoaderView &window() { return m_window; }

private:
    OnScreen &m_place;
    LoaderModel m_model;
    LoaderView m_window;
};
